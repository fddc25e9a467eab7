/** Returns how many digits wide the widest number is, to choose a font size. A comma or a point counts as half a digit. */
export const maxDigitWidth = (figures: unknown[]) =>
  Math.max(
    ...figures.map((figure) => {
      const text = String(figure ?? 0)
      const digitCount = text.replace(/[.,]/g, '').length
      return (digitCount + text.length) / 2
    }),
  )

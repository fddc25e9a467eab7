/** Returns how many digits wide the widest number is, to choose a font size. A comma or a point counts as half a digit. */
export const maxDigitWidth = (figures: unknown[]) =>
  Math.max(
    ...figures.map(
      (figure) => String(figure ?? 0).replace(/[.,]/g, '').length / 2 + String(figure ?? 0).length / 2,
    ),
  )

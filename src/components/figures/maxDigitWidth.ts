/** Returns the width of the longest number in digits, to choose a font size. A comma or a point counts as half a digit. */
export const maxDigitWidth = (figures: unknown[]) =>
  Math.max(
    ...figures.map(
      (figure) => String(figure ?? 0).replace(/[.,]/g, '').length / 2 + String(figure ?? 0).length / 2,
    ),
  )

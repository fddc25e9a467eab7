/**
 * Returns the width of the longest number in digits, so that the font size can be adapted. A comma or a point counts as half
 * a digit. Missing numbers count as 0.
 */
export const maxDigitWidth = (figures: unknown[]) =>
  Math.max(
    ...figures.map(
      (figure) => String(figure ?? 0).replace(/[.,]/g, '').length / 2 + String(figure ?? 0).length / 2,
    ),
  )

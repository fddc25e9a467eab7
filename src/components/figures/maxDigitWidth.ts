/**
 * Returns the width of the longest figure, in digits. A comma or a point counts as half a digit. Missing figures count as 0.
 */
export const maxDigitWidth = (figures: unknown[]) =>
  Math.max(
    ...figures.map(
      (figure) => String(figure ?? 0).replace(/[.,]/g, '').length / 2 + String(figure ?? 0).length / 2,
    ),
  )

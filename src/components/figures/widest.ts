/** How many digits wide the longest of some figures is: a comma or a point takes half of one. */
export const widest = (figures: unknown[]) =>
  Math.max(
    ...figures.map(
      (figure) => String(figure ?? 0).replace(/[.,]/g, '').length / 2 + String(figure ?? 0).length / 2,
    ),
  )

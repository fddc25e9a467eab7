export interface Figure {
  what: string
  value: number
  unit: 'ms' | 'KB' | 'MB'
  /** What it should not exceed. */
  aim?: number
}

export interface Project {
  id: number
  project_name: string
  begin_date: string
  end_date: string
}

/** From its first to its last day; '' where no dates were ever set, as for shops. */
export const periodOf = ({ begin_date, end_date }: Project) =>
  [begin_date, end_date].includes('1900-01-01') ? '' : `${begin_date} ~ ${end_date}`

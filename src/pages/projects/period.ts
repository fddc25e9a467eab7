type Given = Record<string, string | number | undefined>

/** A chosen period as a request's fields: the days of the records (1), or those of their entry (2). */
export function periodFields({ time_type, selectStartDate: from, selectEndDate: to }: Given) {
  const place = Number(time_type) === 2 ? '1' : ''
  return { [`start_time${place}`]: from || undefined, [`end_time${place}`]: to || undefined }
}

import { jsonValue, int, defineKind, text } from '../../core'

export interface Reply {
  /** 0: from the user; 1: from those who run the service. */
  is_ov_manager: 0 | 1
  add_time: string
  content: string
  images: string[]
}

/** What a user tells those who run the service, and the talk that follows. */
export const feedback = defineKind(
  'feedback',
  {
    title: text,
    category_name: text,
    content: text,
    contact: text,
    images: jsonValue<string[]>([]),
    replies: jsonValue<Reply[]>([]),
    is_solved: int,
    /** A reply waits to be read. */
    is_unread: int,
  },
  { dataset: false },
)

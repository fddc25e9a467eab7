import { jsonValue, int, defineKind, text } from '../../core'

export interface FeedbackReply {
  /** 0: from the user; 1: from the operator of the service. */
  is_ov_manager: 0 | 1
  add_time: string
  content: string
  images: string[]
}

/** Feedback of a user to the operator of the service, with the replies of both. */
export const feedback = defineKind(
  'feedback',
  {
    title: text,
    category_name: text,
    content: text,
    contact: text,
    images: jsonValue<string[]>([]),
    replies: jsonValue<FeedbackReply[]>([]),
    is_solved: int,
    /** 1: the user hasn't read the latest reply. */
    is_unread: int,
  },
  { dataset: false },
)

import { toast } from '../messages'
import { copyText } from './clipboard'

/** Hands a link to another app; where the browser has no share sheet, the link is copied for pasting. */
export async function shareLink({ title, text, url }: { title: string; text?: string; url: string }) {
  if (!navigator.share)
    return toast((await copyText(url)) ? '链接已复制,请粘贴发送' : `请复制链接发送:${url}`)
  try {
    await navigator.share({ title, text, url })
  } catch (error) {
    if ((error as Error).name !== 'AbortError') toast('分享失败')
  }
}

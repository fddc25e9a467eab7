import { confirm, toast } from '../messages'
import { copyText } from './clipboard'

/** Opens the phone's share sheet for a link. If the browser has no share sheet, offers to copy the link. */
export async function shareLink({ title, text, url }: { title: string; text: string; url: string }) {
  try {
    if (navigator.share) return await navigator.share({ title, text, url })
  } catch (error) {
    if ((error as Error).name === 'AbortError') return // the user has closed the share sheet
  }
  if (await confirm(`${text}\n${url}`, { title, yes: '复制链接' }))
    toast((await copyText(url)) ? '链接已复制,请粘贴发送' : '浏览器不允许复制')
}

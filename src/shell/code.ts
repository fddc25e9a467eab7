import { toast, waitFor } from './messages'
import { topPage } from './pages'

/**
 * Brings the code that a tap asks for: `await fetchCode(() => import('./Scanner.vue'))`. Where it doesn't come, the user is
 * told, and the next tap asks anew. Who has gone back meanwhile gets nothing.
 */
export async function fetchCode<T>(load: () => Promise<T>) {
  const page = topPage()
  try {
    return await waitFor(load())
  } catch (error) {
    console.error(error)
    // An app that was renewed meanwhile no longer finds the parts of the old one.
    if (page === topPage()) toast('加载失败,请检查网络,或重新打开应用')
  }
}

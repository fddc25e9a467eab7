import { toast, waitWithOverlay } from './messages'
import { topPage } from './pages'

/**
 * Loads a module that is needed only after a tap: `await loadOnDemand(() => import('./Scanner.vue'))`. If that fails, it tells
 * the user and returns undefined; the next tap tries again. It also returns undefined if the user has left the page meanwhile.
 */
export async function loadOnDemand<T>(load: () => Promise<T>) {
  const page = topPage()
  try {
    return await waitWithOverlay(load())
  } catch (error) {
    console.error(error)
    // After an update, the modules of the version that is still running are gone from the server.
    if (page === topPage()) toast('加载失败,请检查网络,或重新打开应用')
  }
}

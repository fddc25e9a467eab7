import { toast, waitWithOverlay } from './messages'
import { topPage } from './pages'

/**
 * Loads a module that is needed only after a tap: `await loadOnDemand(() => import('./Scanner.vue'))`. Shows the loading
 * overlay meanwhile. If loading fails, shows a message and returns undefined. Also returns undefined if the user leaves the
 * page before the module is loaded.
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

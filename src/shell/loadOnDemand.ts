import { toast, waitWithOverlay } from './messages'
import { topPage } from './pages'

/**
 * Loads a module when it is needed, with the loading overlay: `await loadOnDemand(() => import('./Scanner.vue'))`. Returns
 * undefined if the module can't be loaded, or if the user leaves the page meanwhile.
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

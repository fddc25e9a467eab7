import { onUnmounted, ref } from 'vue'

/**
 * Returns a countdown, which stops when the component is unmounted.
 * - `start(60)` starts the countdown at 60 seconds.
 * - `left` is a ref with the remaining seconds, 0 at the end.
 */
export function useCountdown() {
  const left = ref(0)
  let timer: number | undefined
  let isUnmounted = false
  const stop = () => clearInterval(timer)
  onUnmounted(() => {
    isUnmounted = true
    stop()
  })

  function start(seconds: number) {
    stop()
    if (isUnmounted) return
    left.value = seconds
    timer = window.setInterval(() => {
      if (--left.value <= 0) stop()
    }, 1000)
  }
  return { left, start }
}

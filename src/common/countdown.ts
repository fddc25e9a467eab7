import { onUnmounted, ref } from 'vue'

/**
 * Returns a countdown: `start(60)` sets the ref `left` to 60, which then decreases by 1 each second until it is 0. The
 * countdown stops when the component is unmounted.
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

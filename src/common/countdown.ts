import { onUnmounted, ref } from 'vue'

/** Returns a countdown in seconds: `start(60)`, then `left` counts down to 0. It stops when the component is unmounted. */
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

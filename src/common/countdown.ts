import { onUnmounted, ref } from 'vue'

/** Seconds that run down to 0. They stop with the page. */
export function useCountdown() {
  const left = ref(0)
  let timer: number | undefined
  let gone = false
  const stop = () => clearInterval(timer)
  onUnmounted(() => {
    gone = true
    stop()
  })

  function start(seconds: number) {
    stop()
    if (gone) return
    left.value = seconds
    timer = window.setInterval(() => {
      if (--left.value <= 0) stop()
    }, 1000)
  }
  return { left, start }
}

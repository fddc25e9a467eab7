export const vibrate = (ms = 200) => void navigator.vibrate?.(ms)

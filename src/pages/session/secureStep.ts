import { openPage } from '@/shell/pages'

/** Opens the step that secures the start, as the session record asks for it; false when there is none. */
export async function openSecureStep(mode: unknown) {
  const way = Number(mode)
  if (way === 2 || (way === 3 && (await hasFingerprint())))
    openPage('fingerprintLogin', { fingerprint_type: 0 })
  else if (way === 1 || way === 3) openPage('digitalPasswordLogin', { digital_type: 0 })
  else return false
  return true
}

async function hasFingerprint() {
  const { fingerprint } = await import('@/shell/device/fingerprint')
  return (await fingerprint.supported()) && (await fingerprint.secured()) && (await fingerprint.enrolled())
}

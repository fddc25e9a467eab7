import { storage } from '../storage'

/** `limit`: too many failed attempts; the device accepts no more for now. */
export type FingerprintResult = 'success' | 'mismatch' | 'limit' | 'cancel' | 'other'

declare global {
  interface Window {
    /** Replaces some of the functions below. A native wrapper around the app, or a test, sets it. */
    deviceFingerprint?: Partial<typeof browser>
  }
}

// Browsers verify the user with whatever unlocks the device (WebAuthn). They handle mismatches themselves, and only report the
// final result.

/** Storage key of the id of the credential that this phone has created, in Base64. */
const credentialIdKey = 'fingerprint_key'
/** ES256 and RS256. Each device supports at least one of them. */
const signatureAlgorithms = [-7, -257]
const hasUserVerification = async () =>
  (await window.PublicKeyCredential?.isUserVerifyingPlatformAuthenticatorAvailable()) ?? false

const browser = {
  /** Whether the device can read fingerprints. */
  supported: async () => 'PublicKeyCredential' in window,
  /** Whether the device has a secure lock screen. */
  secured: hasUserVerification,
  /** Whether fingerprints are enrolled. */
  enrolled: hasUserVerification,

  async authenticate(): Promise<FingerprintResult> {
    const randomBytes = () => crypto.getRandomValues(new Uint8Array(32))
    const credentialId = storage.get<string>(credentialIdKey)
    try {
      if (credentialId) {
        const id = Uint8Array.from(atob(credentialId), (char) => char.charCodeAt(0))
        await navigator.credentials.get({
          publicKey: {
            challenge: randomBytes(),
            allowCredentials: [{ type: 'public-key', id, transports: ['internal'] }],
            userVerification: 'required',
          },
        })
      } else {
        // The first time creates the credential. That takes the same verification as using it later.
        const created = (await navigator.credentials.create({
          publicKey: {
            challenge: randomBytes(),
            rp: { name: document.title },
            user: { id: randomBytes(), name: document.title, displayName: document.title },
            pubKeyCredParams: signatureAlgorithms.map((alg) => ({ type: 'public-key' as const, alg })),
            authenticatorSelection: { authenticatorAttachment: 'platform', userVerification: 'required' },
          },
        })) as PublicKeyCredential
        storage.set(credentialIdKey, btoa(String.fromCharCode(...new Uint8Array(created.rawId))))
      }
      return 'success'
    } catch (error) {
      return (error as Error).name === 'NotAllowedError' ? 'cancel' : 'other'
    }
  },
}

export const fingerprint = { ...browser, ...window.deviceFingerprint }

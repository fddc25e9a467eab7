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

/** Storage key of the id of the credential that this phone has created. */
const KEY = 'fingerprint_key'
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
    const random = () => crypto.getRandomValues(new Uint8Array(32))
    const key = storage.get<string>(KEY)
    try {
      if (key) {
        const id = Uint8Array.from(atob(key), (char) => char.charCodeAt(0))
        await navigator.credentials.get({
          publicKey: {
            challenge: random(),
            allowCredentials: [{ type: 'public-key', id, transports: ['internal'] }],
            userVerification: 'required',
          },
        })
      } else {
        // The first time creates the credential. That takes the same verification as using it later.
        const created = (await navigator.credentials.create({
          publicKey: {
            challenge: random(),
            rp: { name: document.title },
            user: { id: random(), name: document.title, displayName: document.title },
            pubKeyCredParams: [
              { type: 'public-key', alg: -7 },
              { type: 'public-key', alg: -257 },
            ],
            authenticatorSelection: { authenticatorAttachment: 'platform', userVerification: 'required' },
          },
        })) as PublicKeyCredential
        storage.set(KEY, btoa(String.fromCharCode(...new Uint8Array(created.rawId))))
      }
      return 'success'
    } catch (error) {
      return (error as Error).name === 'NotAllowedError' ? 'cancel' : 'other'
    }
  },
}

export const fingerprint = { ...browser, ...window.deviceFingerprint }

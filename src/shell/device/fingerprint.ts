import { storage } from '../storage'

/** `limit`: the device takes no more attempts for now. */
export type FingerprintResult = 'success' | 'mismatch' | 'limit' | 'cancel' | 'other'

declare global {
  interface Window {
    /** Stands in for members of the browser's own: a frame around the app, or a test. */
    deviceFingerprint?: Partial<typeof browser>
  }
}

// The browser asks for whatever unlocks the device, shows mismatches itself and tells only how it ended.
const KEY = 'fingerprint_key'
const ready = async () =>
  (await window.PublicKeyCredential?.isUserVerifyingPlatformAuthenticatorAvailable()) ?? false

const browser = {
  /** The device can read fingerprints. */
  supported: async () => 'PublicKeyCredential' in window,
  /** It has a secure lock screen. */
  secured: ready,
  /** Fingerprints are enrolled. */
  enrolled: ready,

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
        // The first time makes the key that later times unlock; making it takes the same proof.
        const made = (await navigator.credentials.create({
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
        storage.set(KEY, btoa(String.fromCharCode(...new Uint8Array(made.rawId))))
      }
      return 'success'
    } catch (error) {
      return (error as Error).name === 'NotAllowedError' ? 'cancel' : 'other'
    }
  },
}

export const fingerprint = { ...browser, ...window.deviceFingerprint }

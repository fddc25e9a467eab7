import { afterEach, expect, test, vi } from 'vitest'
import { confirm, showAlert } from '@/shell/messages'
import { requestAppPermission } from './permission'

vi.mock('@/shell/messages', () => ({ confirm: vi.fn(async () => false), showAlert: vi.fn() }))
vi.mock('@/shell/device/appInfo', () => ({ appInfo: () => ({ platform: 'android' }) }))
afterEach(() => {
  vi.unstubAllGlobals()
  vi.clearAllMocks()
})

test.each([
  { case: 'granted before', state: 'granted', runs: true },
  { case: 'granted now', state: 'prompt', runs: true, explains: true },
  { case: 'refused now', state: 'prompt', refuses: 'NotAllowedError', explains: true },
  { case: 'refused for good', state: 'denied', offers: true },
  { case: 'no camera to refuse', state: 'denied', cameras: [], runs: true },
])('camera: $case', async ({ state, refuses, cameras = ['videoinput'], runs, explains, offers }) => {
  const getUserMedia = async () => {
    if (refuses) throw new DOMException('', refuses)
    return { getTracks: () => [] }
  }
  vi.stubGlobal('navigator', {
    permissions: { query: async () => ({ state }) },
    mediaDevices: { enumerateDevices: async () => cameras.map((kind) => ({ kind })), getUserMedia },
  })
  const success = vi.fn()
  await requestAppPermission({ permissionName: '摄像头', toSet: true, success })
  expect(success).toHaveBeenCalledTimes(runs ? 1 : 0)
  expect(showAlert).toHaveBeenCalledTimes(explains ? 1 : 0)
  expect(vi.mocked(confirm).mock.calls).toEqual(offers ? [['摄像头权限未开启,确定去开启摄像头权限吗?']] : [])
})

test('runs the step synchronously, since browsers open the file picker only during a tap', () => {
  const success = vi.fn()
  void requestAppPermission({ permissionName: '相册', toSet: true, success })
  expect(success).toHaveBeenCalledOnce()
})

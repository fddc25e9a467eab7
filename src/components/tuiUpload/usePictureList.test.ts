import { beforeEach, expect, test, vi } from 'vitest'
import { toast } from '@/shell/messages'
import { type PictureLists, usePictureList } from './usePictureList'

vi.mock('@/shell/messages', () => ({ toast: vi.fn() }))
beforeEach(() => void vi.mocked(toast).mockClear())

const settle = () => new Promise((done) => setTimeout(done))
const file = (name: string, size = 3000) => new File([new Uint8Array(size)], name)
const refused = { ReturnValue: 'false', ReturnMessage: 'x' }
const stored = (AttachPath: string) => ({ ReturnValue: 'true', ReturnMessage: '', AttachPath })

/** Creates a list whose uploads wait until the test ends them: `end[name](reply)`. */
function uploader({ limit = 20, compress = async (picture: File) => picture } = {}) {
  const events: PictureLists[] = []
  const end: Record<string, (reply: any) => Promise<unknown>> = {}
  const list = usePictureList({
    limit: () => limit,
    compress,
    onChange: (lists) => events.push(lists),
    upload: ({ name }) =>
      new Promise((done) => {
        end[name] = (reply) => (done(reply), settle())
      }),
  })
  const last = () => events.at(-1)!
  return { list, events, end, last }
}

test('late upload results update the right picture while others are added and removed', async () => {
  const { list, end, last } = uploader()
  list.load(['/old'], ['old.png'], [7], [5])
  void list.add([file('a'), file('b')])
  await settle()
  void list.add([file('c')])
  await settle()
  expect(last()).toMatchObject({
    status: 2,
    imgNameArr: ['c', 'b', 'a', 'old.png'],
    imgSizeArr: [2, 2, 2, 7],
  })

  list.remove(1)
  list.report()
  await end.a!(stored('/a'))
  await end.b!(stored('/b'))
  expect(last()).toMatchObject({ status: 2, imgArr: ['', '/a', '/old'], imgIdArr: [0, 0, 5] })
  await end.c!(stored('/c'))
  expect(last()).toMatchObject({ status: 1, imgArr: ['/c', '/a', '/old'] })
})

test.each([
  ['refused', refused],
  ['stored nowhere', stored('')],
  ['without an answer', null],
])('an upload %s fails and can be retried', async (_, reply) => {
  const { list, events, end, last } = uploader()
  void list.add([file('a'), file('b')])
  await settle()
  await end.a!(reply)
  expect(last()).toMatchObject({ status: 2, imgArr: ['', ''] })
  await end.b!(stored('/b'))
  expect(last()).toMatchObject({ status: 3, imgArr: ['/b', ''] })

  events.length = 0
  void list.retry(list.pictures.value[1]!)
  await end.a!(stored('/a'))
  expect(events.map(({ status }) => status)).toEqual([2, 1, 1])
  expect(last().imgArr).toEqual(['/b', '/a'])
})

test('uploads a picture while the next one is compressed', async () => {
  let finish = () => {}
  const compress = async (picture: File) => {
    if (picture.name === 'b') await new Promise<void>((done) => (finish = done))
    return picture
  }
  const { list, end, last } = uploader({ compress })
  void list.add([file('a'), file('b')])
  await settle()
  await end.a!(stored('/a'))
  expect(last()).toMatchObject({ status: 2, imgArr: ['', '/a'] })
  finish()
  await settle()
  await end.b!(stored('/b'))
  expect(last()).toMatchObject({ status: 1, imgArr: ['/b', '/a'] })
})

test("a picture that can't be compressed doesn't stop the others", async () => {
  const compress = async (picture: File) =>
    picture.name === 'bad' ? Promise.reject(new Error('bad')) : picture
  const { list, end, last } = uploader({ compress })
  void list.add([file('bad'), file('good')])
  await settle()
  await end.good!(stored('/good'))
  expect(last()).toMatchObject({ status: 3, imgArr: ['/good', ''] })
})

test('adds no more pictures than the limit', async () => {
  const { list, last } = uploader({ limit: 2 })
  void list.add([file('a'), file('b'), file('c')])
  await settle()
  expect(last().imgNameArr).toEqual(['b', 'a'])
  expect(toast).toHaveBeenCalledExactlyOnceWith('最多可上传2张图片')
})

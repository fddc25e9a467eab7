import { beforeEach, expect, test, vi } from 'vitest'
import { toast } from '@/shell/messages'
import { type PictureLists, usePictureList } from './pictureList'

vi.mock('@/shell/messages', () => ({ toast: vi.fn() }))
beforeEach(() => void vi.mocked(toast).mockClear())

const settle = () => new Promise((done) => setTimeout(done))
const file = (name: string, size = 3000) => new File([new Uint8Array(size)], name)
const refused = { ReturnValue: 'false', ReturnMessage: 'x' }
const stored = (AttachPath: string) => ({ ReturnValue: 'true', ReturnMessage: '', AttachPath })

/** An uploader whose uploads end when the test says so, by the name of the file. */
function uploader({ limit = 20, compress = async (picture: File) => picture } = {}) {
  const events: PictureLists[] = []
  const end: Record<string, (reply: any) => Promise<unknown>> = {}
  const list = usePictureList({
    limit: () => limit,
    compress,
    changed: (lists) => events.push(lists),
    upload: ({ name }) =>
      new Promise((done) => {
        end[name] = (reply) => (done(reply), settle())
      }),
  })
  const last = () => events.at(-1)!
  return { list, events, end, last }
}

test('late outcomes reach their own picture while others come and go', async () => {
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
])('an upload %s fails and can be sent again', async (_, reply) => {
  const { list, events, end, last } = uploader()
  void list.add([file('a'), file('b')])
  await settle()
  await end.a!(reply)
  expect(last()).toMatchObject({ status: 2, imgArr: ['', ''] })
  await end.b!(stored('/b'))
  expect(last()).toMatchObject({ status: 3, imgArr: ['/b', ''] })

  events.length = 0
  void list.again(list.pictures.value[1]!)
  await end.a!(stored('/a'))
  expect(events.map(({ status }) => status)).toEqual([2, 1, 1])
  expect(last().imgArr).toEqual(['/b', '/a'])
})

test('a picture that cannot be compressed fails alone', async () => {
  const compress = async (picture: File) =>
    picture.name === 'bad' ? Promise.reject(new Error('bad')) : picture
  const { list, end, last } = uploader({ compress })
  void list.add([file('bad'), file('good')])
  await settle()
  await end.good!(stored('/good'))
  expect(last()).toMatchObject({ status: 3, imgArr: ['/good', ''] })
})

test('no more pictures than the limit', async () => {
  const { list, last } = uploader({ limit: 2 })
  void list.add([file('a'), file('b'), file('c')])
  await settle()
  expect(last().imgNameArr).toEqual(['b', 'a'])
  expect(toast).toHaveBeenCalledExactlyOnceWith('最多可上传2张图片')
})

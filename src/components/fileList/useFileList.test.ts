import { expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { type AttachedFile, splitAttachments } from '@/shared/attachments'
import { toast } from '@/shell/messages'
import { useFileList } from './useFileList'

vi.mock('@/shell/messages', () => ({ toast: vi.fn() }))

test('uploads files when they are chosen, and keeps failed ones with the reason', async () => {
  const loaded = { attach_id: 9, file_name: 'old.pdf', file_ext: 'pdf', file_path: '/old', file_size: 1 }
  const files = ref<AttachedFile[]>(splitAttachments([loaded]).files)
  const replies: Record<string, any> = {
    'a.txt': { ReturnValue: 'true', AttachPath: '/a' },
    'b.txt': { ReturnValue: 'false', ReturnMessage: '文件类型不支持' },
    'c.txt': null,
  }
  const { add, remove } = useFileList(
    files,
    () => 4,
    async ({ name }) => replies[name],
  )

  // The first name is already in the list, and the last file exceeds the limit.
  await add(['old.pdf', 'a.txt', 'b.txt', 'c.txt', 'd.txt'].map((name) => new File(['x'.repeat(512)], name)))
  expect(files.value.map(({ name, type, url, size }) => [name, type, url, size])).toEqual([
    ['old.pdf', 'success', '/old', 1],
    ['a.txt', 'success', '/a', 0.5],
    ['b.txt', 'fail', '', 0.5],
    ['c.txt', 'fail', '', 0.5],
  ])
  expect(vi.mocked(toast).mock.calls).toEqual([['最多可上传4个文件'], ['文件类型不支持']])

  remove(files.value[2]!)
  expect(files.value.map(({ name }) => name)).toEqual(['old.pdf', 'a.txt', 'c.txt'])
})

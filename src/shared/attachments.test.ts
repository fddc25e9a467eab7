import { expect, test } from 'vitest'
import { type AttachmentRecord, joinAttachments, splitAttachments, uploadError } from './attachments'

const record = (
  attach_id: number,
  file_name: string,
  file_ext = file_name.split('.')[1]!,
): AttachmentRecord => ({
  attach_id,
  file_name,
  file_ext,
  file_path: `/files/${attach_id}`,
  file_size: attach_id * 10,
})
const list = [record(1, 'a.docx'), record(2, 'b,1.png'), record(3, 'c.JPG'), record(4, 'd.jpg')]

test('recognizes pictures by their extension and puts them first', () => {
  expect(joinAttachments(splitAttachments(list))).toEqual({
    attach_id: '0,0,1,3',
    attach_filename: 'b，1.png,d.jpg,a.docx,c.JPG',
    attach_filepath: '/files/2,/files/4,/files/1,/files/3',
    attach_filesize: '20,40,10,30',
  })
  expect(joinAttachments(splitAttachments(list), { pictureIds: true }).attach_id).toBe('2,4,1,3')
  expect(joinAttachments(splitAttachments(list), { picturesOnly: true }).attach_id).toBe('0,0')
})

test('sends four empty texts for a record without files', () => {
  for (const none of [undefined, null, []])
    expect(Object.values(joinAttachments(splitAttachments(none)))).toEqual(['', '', '', ''])
})

test('an unfinished upload prevents the save, and the message says which file it is', () => {
  const attached = splitAttachments(list)
  expect(uploadError(attached)).toBe('')
  attached.files[1]!.type = 'fail'
  expect(uploadError(attached)).toBe('第2文件正在上传中,请稍等...')
  attached.pictures[1]!.url = ''
  expect(uploadError(attached)).toBe('第2张图片正在上传中,请稍等...')
})

/*
 * Pins down how names, MIME types and byte counts turn into extensions, kinds and size texts, and
 * checks that the shared file types don't overlap.
 */
import { extensionsOf, FILE_TYPES } from '@tarn/shared/fileTypes'
import { expect, test } from 'vitest'
import { extensionOf, fileKind, formatFileSize, mimeTypeFor } from './fileKind'

// Text after the last dot counts only if it looks like an extension: "2026" and "3-rc1" fail
// because a letter must follow the optional first digit, while "7z" passes.
test.each([
  ['archive.tar.gz', 'gz'],
  ['Photo.PNG', 'png'],
  ['.env', ''],
  ['Makefile', ''],
  ['file.', ''],
  ['C:\\dir.old\\readme', ''],
  ['x.constructor', 'constructor'],
  ['Letter to Dr. Moon', ''],
  ['Minutes 28.12.2026', ''],
  ['Minutes 28.12.2026.docx', 'docx'],
  ['Release 1.2.3-rc1', ''],
  ['1.会议纪要', ''],
  ['方案v1.2最终版', ''],
  ['1.会议纪要.PDF', 'pdf'],
  ['old.7z', '7z'],
  ['clip.3gp', '3gp'],
  ['tarn.code-workspace', 'code-workspace'],
])('the extension of %s is "%s"', (name, extension) => expect(extensionOf(name)).toBe(extension))

// The two "main.go" rows differ on purpose: binary data is an unreliable type and gives way to the
// extension, but "text/plain" is believed.
test.each([
  ['photo.PNG', undefined, 'image'],
  ['report', 'application/pdf', 'pdf'],
  ['book.xlsm', undefined, 'code'],
  ['book.xlsm', 'application/vnd.ms-excel.sheet.macroEnabled.12', 'excel'],
  ['letter', 'application/vnd.openxmlformats-officedocument.wordprocessingml.document', 'word'],
  ['backup', 'application/x-zip-compressed', 'archive'],
  ['font.woff2', undefined, 'file'],
  ['x.exe', 'image/png', 'image'],
  ['blob', 'Application/Octet-Stream', 'file'],
  ['notes', undefined, 'code'],
  ['x.constructor', undefined, 'code'],
  ['pic.png', 'text/plain', 'image'],
  ['app.ts', 'video/mp2t', 'code'],
  ['main.go', 'application/octet-stream', 'code'],
  ['fix.patch', 'application/octet-stream', 'code'],
  ['A poster for Next.js', 'image/png', 'image'],
  ['main.go', 'text/plain', 'text'],
] as const)('%s with the MIME type %s is of the kind %s', (name, mime, kind) =>
  expect(fileKind(name, mime)).toBe(kind),
)

test('uploads get the MIME type of their extension', () => {
  expect(mimeTypeFor('Clip.MOV')).toBe('video/quicktime')
  expect(mimeTypeFor('script.ps1')).toBe('text/plain')
  expect(mimeTypeFor('x.toString')).toBe('application/octet-stream')
})

// The unit is chosen before rounding, so one byte below 1 MB reads "1024.00 KB". TB is the last
// unit, so larger sizes keep growing in it.
test.each([
  [0, '0 B'],
  [1023, '1023 B'],
  [1023.5, '1024 B'],
  [1024, '1.00 KB'],
  [1152, '1.13 KB'],
  [1024 ** 2 - 1, '1024.00 KB'],
  [1024 ** 2, '1.00 MB'],
  [1024 ** 5, '1024.00 TB'],
  [-1, ''],
  [Number.POSITIVE_INFINITY, ''],
  [Number.NaN, ''],
])('formats %d bytes as "%s"', (bytes, text) => expect(formatFileSize(bytes)).toBe(text))

test('no two file types share an extension', () => {
  const all = FILE_TYPES.flatMap(extensionsOf)
  // Keeps each repeat after the first occurrence, so a failure shows the shared extensions by
  // name.
  expect(all.filter((extension, at) => all.indexOf(extension) !== at)).toEqual([])
})

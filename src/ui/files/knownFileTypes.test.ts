/*
 * Checks how names, paths and MIME types lead to a file type, and the type to an icon, and that
 * the set of icon names matches the set of drawings.
 */
import { expect, test } from 'vitest'
import { FILE_ICON_GLYPHS } from './fileGlyphs'
import {
  FILE_ICON_GLYPH_NAMES,
  getAttachmentIconName,
  getFileIconName,
  getFileTypeName,
  inferEntryKindFromPath,
} from './knownFileTypes'

// Whole names win over extensions: "Cargo.lock" is found as "cargo.lock", while "poetry.lock"
// falls back to "lock". "x.constructor" must not find a property that plain objects inherit.
test.each([
  ['README.md', 'markdown', 'file-text', 'file'],
  ['Cargo.lock', 'rust', 'code-brackets', 'file'],
  ['poetry.lock', 'lock', 'lock', 'file'],
  ['archive.tar.gz', 'file-zip', 'file-zip', 'file'],
  ['photo.PNG', 'file-png', 'image-alt-text', 'file'],
  ['C:\\work\\plan.docx', 'page-text', 'page-text', 'file'],
  ['Makefile', 'code-brackets', 'code-brackets', 'directory'],
  ['x.constructor', 'code-brackets', 'code-brackets', 'file'],
  ['.github', 'code-brackets', 'code-brackets', 'directory'],
  ['.env', 'settings-gear-1', 'settings-gear-1', 'file'],
  ['data.backup', 'code-brackets', 'code-brackets', 'file'],
  ['src/', 'code-brackets', 'code-brackets', 'directory'],
])("finds the type and icon of %s, and whether it's a file or a directory", (path, type, glyph, kind) => {
  expect([getFileTypeName(path), getFileIconName(path), inferEntryKindFromPath(path)]).toEqual([
    type,
    glyph,
    kind,
  ])
})

// The name comes first, so "scan.pdf" stays a PDF despite its MIME type. "IMAGE/heic " is trimmed
// and lowercased, then matched by its part before the slash.
test.each([
  ['Makefile', undefined, 'file-text'],
  ['scan', 'IMAGE/heic ', 'image-alt-text'],
  ['scan', 'application/vnd.ms-excel', 'file-chart'],
  ['scan', 'application/octet-stream', 'file-text'],
  ['scan.pdf', 'image/png', 'file-pdf'],
])('finds the icon of the attachment %s with MIME type %s', (name, mimeType, glyph) => {
  expect(getAttachmentIconName({ name, mimeType })).toBe(glyph)
})

test('every file icon has a drawing', () => {
  // The names are exported sorted, so the keys are sorted too.
  expect(Object.keys(FILE_ICON_GLYPHS).sort()).toEqual(FILE_ICON_GLYPH_NAMES)
  expect(FILE_ICON_GLYPH_NAMES).toHaveLength(15)
})

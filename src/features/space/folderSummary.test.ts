import { expect, test } from 'vitest'
import { formatSpaceFolderSummary } from './folderSummary'

const nothing = { documents: 0, images: 0, others: 0 }

test('a folder is only called empty when all that may lie in it could be read', () => {
  expect(formatSpaceFolderSummary(nothing, true)).toBe('Empty folder')
  expect(formatSpaceFolderSummary(nothing, false)).toBe('Unknown')
  expect(formatSpaceFolderSummary({ ...nothing, documents: 2 }, false)).toBe('2 documents')
})

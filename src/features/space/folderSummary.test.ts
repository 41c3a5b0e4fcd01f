/*
 * Checks the summary of a folder with and without known items, depending on whether everything
 * could be loaded.
 */
import { expect, test } from 'vitest'
import { formatSpaceFolderSummary } from './folderSummary'

const NO_ITEMS = { documents: 0, images: 0, others: 0 }

test('a folder is only called empty if everything that it may contain could be loaded', () => {
  expect(formatSpaceFolderSummary(NO_ITEMS, true)).toBe('Empty folder')
  expect(formatSpaceFolderSummary(NO_ITEMS, false)).toBe('Unknown')
  // A known count is shown even if loading was incomplete.
  expect(formatSpaceFolderSummary({ ...NO_ITEMS, documents: 2 }, false)).toBe('2 documents')
})

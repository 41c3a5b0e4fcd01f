/*
 * Checks that the shared texts follow the language setting at the moment they are read, that
 * upload errors differ by HTTP status, and that the continuation prompt is recognized by its exact
 * wording.
 */
import { afterEach, expect, test } from 'vitest'
import { setLanguageSetting } from '@/i18n'
import {
  copy,
  INTERRUPTED_TASK_CONTINUATION_PROMPT,
  isInterruptedTaskContinuationPrompt,
} from './userFacingCopy'

// The language setting outlives a test, so without this reset the Chinese of the first test would
// carry over into the next ones.
afterEach(() => {
  setLanguageSetting('en')
})

test('every text changes with the language at once', () => {
  expect(copy.continuation).toBe(INTERRUPTED_TASK_CONTINUATION_PROMPT)
  // Zero takes the plural form in English, with the number shown.
  expect([copy.phaseTitle('run', 1), copy.phaseTitle('run', 0)]).toEqual(['Ran a command', 'Ran 0 commands'])
  setLanguageSetting('zh')
  expect(copy.continuation).toBe('继续刚才的任务。')
  // The title for thinking has no place for a number, so the count of 3 doesn't appear.
  expect([copy.phaseTitle('run', 1), copy.phaseTitle('think', 3)]).toEqual(['运行了 1 条命令', '思考'])
})

test('the error for a refused upload names the file, unless the computer has no space left', () => {
  expect([413, 507, 500].map(status => copy.uploadRefused('a.png', status).includes('a.png'))).toEqual([
    true,
    false,
    true,
  ])
})

test('recognizes only the exact continuation prompt', () => {
  // Blanks around the prompt are trimmed before comparing, but upper and lower case count.
  expect(isInterruptedTaskContinuationPrompt(`${INTERRUPTED_TASK_CONTINUATION_PROMPT}\n`)).toBe(true)
  expect(isInterruptedTaskContinuationPrompt(INTERRUPTED_TASK_CONTINUATION_PROMPT.toLowerCase())).toBe(false)
})

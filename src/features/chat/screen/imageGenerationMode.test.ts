import { expect, test } from 'vitest'
import { quoted } from '@/tarn/words/prependQuote'
import { formatImageGenerationPrompt } from './imageGenerationMode'

test.each([
  ['A red lamp', 'Create an image (aspect ratio 1:1): A red lamp'],
  [
    quoted('a lamp\n\nand a tower', 'Red'),
    '> a lamp\n> \n> and a tower\n\nCreate an image (aspect ratio 1:1): Red',
  ],
  [quoted('a lamp', ''), '> a lamp\n\nCreate an image (aspect ratio 1:1): '],
])('in image mode, %j becomes %j', (text, sentText) => {
  expect(formatImageGenerationPrompt(text, { ratio: '1:1', choosing: false })).toBe(sentText)
})

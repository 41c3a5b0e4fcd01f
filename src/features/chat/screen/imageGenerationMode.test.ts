/*
 * Checks the prompt that image mode produces, with and without a quote, and what becomes of the
 * mode when sending fails.
 */
import { expect, test } from 'vitest'
import { quoted } from '@/tarn/words/prependQuote'
import {
  clearImageModeOnSend,
  formatImageGenerationPrompt,
  type ImageGenerationMode,
} from './imageGenerationMode'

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

test.each([
  ['an ordinary message', null, '16:9'],
  ['a message in image mode', '1:1', '1:1'],
] as const)(
  'image mode is on after %s was refused, if the user had turned it on',
  async (_, sentRatio, ratio) => {
    let image: ImageGenerationMode | null = sentRatio && { ratio: sentRatio, choosing: false }
    let refuse = () => {}
    const delivery = new Promise((_, reject) => (refuse = () => reject(new Error('No.'))))
    const sending = clearImageModeOnSend(delivery, image, mode => (image = mode))
    // The mode is cleared before the first await, so this holds while the delivery is still
    // pending.
    expect(image).toBeNull()
    // Stands for a user who turns the mode on for the next message while this one is under way.
    // The refusal must not overwrite it: nothing is restored when the sent message had no mode.
    if (!sentRatio) image = { ratio: '16:9', choosing: false }
    refuse()
    await expect(sending).rejects.toThrow('No.')
    expect(image).toMatchObject({ ratio })
  },
)

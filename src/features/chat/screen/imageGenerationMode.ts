// Image mode: the next message asks the agent to create an image.
import type { IMAGE_RATIOS } from '@/features/sessions/draftMessageOptions'
import { getLanguage, t } from '@/i18n'
import { quoted, separateQuoteFromMessage } from '@/tarn/words/prependQuote'

type ImageRatio = (typeof IMAGE_RATIOS)[number]

export interface ImageGenerationMode {
  ratio: ImageRatio
  /** The strip with the aspect ratios is open. */
  choosing: boolean
}

const LABELS = {
  en: { createImage: 'Create image', auto: 'Auto' },
  zh: { createImage: '画一张图', auto: '自动比例' },
}

export function imageRatioLabel(ratio: ImageRatio): string {
  return ratio === 'auto' ? LABELS[getLanguage()].auto : ratio
}

export function imageModeChipLabel({ ratio }: ImageGenerationMode): string {
  return `${LABELS[getLanguage()].createImage} · ${imageRatioLabel(ratio)}`
}

/**
 * Turns off image mode when a message is sent, because the mode applies to one message. Turns it on again if sending
 * fails.
 */
export async function clearImageModeOnSend(
  delivery: Promise<unknown>,
  image: ImageGenerationMode | null,
  setImage: (mode: ImageGenerationMode | null) => void,
): Promise<void> {
  setImage(null)
  try {
    await delivery
  } catch (failure) {
    // Without image mode, there is nothing to restore, and the user may have turned it on for the next message since.
    if (image) setImage(image)
    throw failure
  }
}

/** Returns the text that is sent to the agent. */
export function formatImageGenerationPrompt(prompt: string, mode: ImageGenerationMode | null): string {
  if (!mode) return prompt
  const ratio = mode.ratio === 'auto' ? '' : t(' (aspect ratio {ratio})', { ratio: mode.ratio })
  // A quote stays at the beginning, because chats only recognize it there.
  const { quote, message } = separateQuoteFromMessage(prompt) ?? { message: prompt }
  const request = t('Create an image{ratio}: {prompt}', { ratio, prompt: message })
  return quote === undefined ? request : quoted(quote, request)
}

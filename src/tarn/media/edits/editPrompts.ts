// The edits that users can choose, and the prompts that request them from the media service or from a chat's agent.
import { type Language, t } from '@/i18n'
import type { ImageEditMode, ImageEditRequest } from '../imageEditRequest'

/** The aspect ratios that a picture can be changed to. */
export const ASPECT_RATIOS = ['1:1', '3:4', '4:3', '16:9', '9:16'] as const
type AspectRatio = (typeof ASPECT_RATIOS)[number]

export type ImageEditAction =
  { kind: 'prompt'; prompt: string } | { kind: 'resize'; aspectRatio: AspectRatio } | { kind: 'remove-bg' }

/** Returns the mode for the media service. A painted mask only applies to edits that the user describes in words. */
export function imageEditModeFor(action: ImageEditAction, hasPaintedMask: boolean): ImageEditMode {
  return action.kind === 'prompt' && hasPaintedMask ? 'mask' : action.kind
}

const REMOVE_BACKGROUND_PROMPT =
  'Remove the background cleanly and keep only the main subject on a transparent background.'
const RESIZE_PROMPT = /^Resize and adapt the composition to (\d+:\d+) while /

/** Returns the text that users see for a job's prompt. The app's own prompts are replaced with a short description. */
export function formatPromptForDisplay(prompt: string): string {
  if (prompt === REMOVE_BACKGROUND_PROMPT) return t({ en: 'Background removed', zh: '已去除背景' })
  const ratio = RESIZE_PROMPT.exec(prompt)?.[1]
  return ratio ? t({ en: 'Resized to {ratio}', zh: '已调整为 {ratio}' }, { ratio }) : prompt
}

/** The parts of a request that don't depend on the chosen action. */
type EditContext = Pick<
  ImageEditRequest,
  'modelId' | 'idempotencyKey' | 'referenceImages' | 'maskImage' | 'parentJobId' | 'conversationId'
>

export function buildEditPromptPayload(action: ImageEditAction, context: EditContext): ImageEditRequest {
  if (action.kind === 'prompt') return { ...context, prompt: action.prompt.trim() }
  if (action.kind === 'resize') {
    const { aspectRatio } = action
    const prompt = `Resize and adapt the composition to ${aspectRatio} while preserving the subject and style.`
    return { ...context, prompt, aspectRatio }
  }
  return {
    ...context,
    prompt: REMOVE_BACKGROUND_PROMPT,
    background: 'transparent',
    outputFormat: 'png',
  }
}

/**
 * Returns a message that asks a chat's agent to do this edit. The picture and then the mask have to be attached to the
 * message.
 */
export function buildChatImageEditInstruction(request: ImageEditRequest, language: Language): string {
  const { prompt, aspectRatio, background, maskImage } = request
  if (aspectRatio)
    return {
      en: `Resize this image to ${aspectRatio} while keeping the subject and style consistent.`,
      zh: `请把这张图调整为 ${aspectRatio} 比例，保持主体和风格一致。`,
    }[language]
  if (background === 'transparent')
    return {
      en: 'Remove the background from this image and keep only the main subject on a transparent background.',
      zh: '请去除这张图的背景，只保留主体（透明背景 PNG）。',
    }[language]
  if (maskImage)
    return {
      en: `Edit the first image using the second image as the region mask (transparent area marks where to change): ${prompt}`,
      zh: `请结合第二张蒙版图（透明区域为选区）修改第一张图片：${prompt}`,
    }[language]
  return { en: `Edit this image: ${prompt}`, zh: `请修改这张图片：${prompt}` }[language]
}

// What a recap is written from, and how the computer's answer reads.
import type { Turn } from '@/tarn/conversation/types'
import { asList, firstNonBlankText, isRecord } from '@/tarn/tools/payloadValues'

/** One line for each message; `userName` is the user's name in it. */
export function chatTextForRecap(turns: readonly Turn[], userName: string): string {
  return turns
    .flatMap(({ items }) => items)
    .flatMap(item => {
      if (item.type === 'user') return `${userName}: ${item.text}`
      return item.type === 'text' ? `Tarn: ${item.text}` : []
    })
    .join('\n')
}

/** The folder of the chat, else of the first project that has one. */
export function resolveRecapCwd(
  chatFolder: string | undefined,
  projectPaths: readonly string[] = [],
): string {
  return firstNonBlankText(chatFolder, ...projectPaths) ?? '.'
}

/** Empty when there is nothing to tell. Other versions of the computer name it otherwise, or send single points. */
export function parseRecapResponse(response: unknown): string {
  if (!isRecord(response)) return ''
  const text = response.summary ?? response.recap ?? response.text
  const points = asList(response.bullets).map(point => `• ${point}`)
  return String(text ?? points.join('\n')).trim()
}

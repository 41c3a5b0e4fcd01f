// Builds the text that the computer summarizes for a recap, and parses its response.
import type { Turn } from '@/tarn/conversation/conversationTypes'
import { firstNonBlankText, isRecord, listOrEmpty } from '@/tarn/tools/payloadValues'

/** Returns one line for each message, such as "Anna: Hello". `userName` is the name of the user in these lines. */
export function chatTextForRecap(turns: readonly Turn[], userName: string): string {
  return turns
    .flatMap(({ items }) => items)
    .flatMap(item => {
      if (item.type === 'user') return `${userName}: ${item.text}`
      return item.type === 'text' ? `Tarn: ${item.text}` : []
    })
    .join('\n')
}

/** The chat's folder, or else the folder of the first project that has one. */
export function resolveRecapCwd(
  chatFolder: string | undefined,
  projectPaths: readonly string[] = [],
): string {
  return firstNonBlankText(chatFolder, ...projectPaths) ?? '.'
}

/**
 * Returns the recap as text, or '' if there is nothing to summarize. The format of the response differs between
 * versions of the computer's app.
 */
export function parseRecapResponse(response: unknown): string {
  if (!isRecord(response)) return ''
  const text = response.summary ?? response.recap ?? response.text
  const points = listOrEmpty(response.bullets).map(point => `• ${point}`)
  return String(text ?? points.join('\n')).trim()
}

// What a recap is written from, and how the computer's answer reads.
import type { Turn } from '@/tarn/conversation/types'
import { firstText, isRecord, listOf } from '@/tarn/tools/payload'

/** One line for each message; `you` is the user's name in it. */
export function recapMaterial(turns: readonly Turn[], you: string): string {
  return turns
    .flatMap(({ items }) => items)
    .flatMap(item => {
      if (item.type === 'user') return `${you}: ${item.text}`
      return item.type === 'text' ? `Tarn: ${item.text}` : []
    })
    .join('\n')
}

/** The folder of the chat, else of the first project that has one. */
export function resolveRecapCwd(cwd: string | undefined, projectPaths: readonly string[] = []): string {
  return firstText(cwd, ...projectPaths) ?? '.'
}

/** Empty when there is nothing to tell. Other versions of the computer name it otherwise, or send single points. */
export function recapText(reply: unknown): string {
  if (!isRecord(reply)) return ''
  const text = reply.summary ?? reply.recap ?? reply.text
  const points = listOf(reply.bullets).map(point => `• ${point}`)
  return String(text ?? points.join('\n')).trim()
}

// Collects all files of a chat, grouped by their origin.
import type { FileEntry, Turn } from '@/tarn/conversation/conversationTypes'

export interface ChatFilesByOrigin {
  /** Files that the user has sent. */
  uploaded: FileEntry[]
  /** Images and videos that the agent has generated. */
  media: FileEntry[]
  /** Files in the agent's replies, and videos that it only mentioned. */
  received: FileEntry[]
}

/** Lists each file once per group, at the position where it first appears. */
export function collectChatFiles(turns: readonly Turn[]): ChatFilesByOrigin {
  const uploaded = new Map<string, FileEntry>()
  const media = new Map<string, FileEntry>()
  const received = new Map<string, FileEntry>()
  const add = (group: Map<string, FileEntry>, key: string, file: FileEntry) => {
    if (!group.has(key)) group.set(key, file)
  }
  for (const item of turns.flatMap(({ items }) => items)) {
    if (item.type === 'files') {
      for (const file of item.files) add(item.own ? uploaded : received, fileIdentity(file), file)
    } else if (item.type === 'media') {
      for (const entry of item.media) {
        if (entry.status !== 'ready') continue
        if (entry.isNamed) add(received, fileIdentity(entry.file), entry.file)
        else add(media, entry.id || fileIdentity(entry.file), entry.file)
      }
    }
  }
  return { uploaded: [...uploaded.values()], media: [...media.values()], received: [...received.values()] }
}

function fileIdentity({ id, ref, name }: FileEntry): string {
  return id || ('path' in ref ? `path:${ref.path}` : name)
}

const KB = 1024
const MB = 1024 * KB

/** For example "2 KB · image/png". Unknown parts are left out. */
export function formatFileSizeAndType({ size, mimeType }: FileEntry): string {
  return [size !== undefined && formatFileSize(size), mimeType].filter(Boolean).join(' · ')
}

function formatFileSize(size: number): string {
  if (!(size > 0 && Number.isFinite(size))) return ''
  if (size < KB) return `${size} B`
  return size < MB ? `${Math.round(size / KB)} KB` : `${(size / MB).toFixed(1)} MB`
}

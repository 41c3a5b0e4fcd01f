// Collects the files that a turn touched, mentioned and produced, from all its tool calls and replies.

import { pathComparisonKey } from '../files/localPaths'
import { baseName, cleanPathToken, extractAbsolutePathsFromText, isAbsolutePath } from '../files/paths'
import type { ThreadActivity, ThreadMessage } from '../live/projectAndThreadRecords'
import { memoizePerObject } from '../memoizePerObject'
import { hasStepChangedFile } from '../tools/fileChanges'
import { recordOrEmpty } from '../tools/payloadValues'
import type { EditedFile, FileScope, MediaEntry, ToolCall } from './conversationTypes'
import { toolCalls } from './turnToolCalls'

/**
 * Absolute paths from the tool calls and other activities of a turn. They are used to find the files that a reply
 * mentions, so paths that only replies mention aren't included.
 */
export const collectTurnKnownAbsolutePaths = memoizePerObject(
  (activities: readonly ThreadActivity[]): string[] => {
    const paths = new Set<string>()
    for (const { absolutePaths = [] } of toolCalls(activities).values())
      for (const path of absolutePaths) paths.add(path)
    for (const activity of activities) for (const path of pathsOfActivity(activity)) paths.add(path)
    return [...paths]
  },
)

const pathsOfActivity = memoizePerObject(({ payload: value, summary }: ThreadActivity): readonly string[] => {
  const payload = recordOrEmpty(value)
  const data = recordOrEmpty(payload.data)
  const pathFields = [payload.cwd, data.cwd, data.path, data.filePath].flatMap(path =>
    typeof path === 'string' ? cleanPathToken(path.trim()) : [],
  )
  return [...pathFields.filter(isAbsolutePath), ...extractAbsolutePathsFromText(summary)]
})

export function computeTurnEditedFiles(calls: Iterable<ToolCall>): EditedFile[] {
  const files = new Map<string, EditedFile>()
  const add = (path: string, additions = 0, deletions = 0) => {
    const existing = files.get(pathComparisonKey(path))
    if (existing) {
      existing.additions += additions
      existing.deletions += deletions
    } else files.set(pathComparisonKey(path), { path, name: baseName(path), additions, deletions })
  }
  for (const call of calls) {
    if (!call.done || call.failed || call.declined || call.stopped) continue
    const { action, changedFiles = [], filePath, additions, deletions } = call
    for (const change of changedFiles)
      if (hasStepChangedFile(action, change)) add(change.path, change.additions, change.deletions)
    if (changedFiles.length === 0 && filePath && (action === 'edit' || action === 'write'))
      add(filePath, additions, deletions)
  }
  return [...files.values()]
}

const isVideo = (path: string) => /\.(?:mp4|webm|mov|m4v|mkv)$/i.test(path)
const VIDEO_NAME = /(?:^|[\s`(])([\p{L}\p{M}\p{N}._/-]+?\.(?:mp4|webm|mov|m4v|mkv))\b(?![./]\w)/giu

/**
 * Returns the videos that finished tool calls read, wrote or printed, and those that replies name, except those in
 * `media`. If a reply names a video by a relative path, its card asks the computer for the location.
 */
export function extractTurnOutputVideos(
  activities: readonly ThreadActivity[],
  replies: readonly ThreadMessage[],
  media: readonly MediaEntry[],
  sourceId: string,
  scope: FileScope,
): MediaEntry[] {
  const knownPaths = new Set<string>()
  const pathsByName = new Map<string, string[]>()
  const addKnown = (path: string) => {
    knownPaths.add(path)
    const normalizedPath = path.replaceAll('\\', '/')
    const sameNamePaths = pathsByName.get(baseName(path))
    if (sameNamePaths) sameNamePaths.push(normalizedPath)
    else pathsByName.set(baseName(path), [normalizedPath])
  }
  for (const entry of media) if (entry.status === 'ready') addKnown(entry.file.id)
  const videoNames = replies.flatMap(({ text }) =>
    [...text.matchAll(VIDEO_NAME)].map(([, name = '']) => name),
  )
  const candidates = [
    ...videosOfWork(activities),
    ...replies.flatMap(({ text }) => extractAbsolutePathsFromText(text).filter(isVideo)),
    ...videoNames.map(name => name.replace(/^\.\//, '')),
  ]
  const videos: MediaEntry[] = []
  for (const candidate of candidates) {
    const path = cleanPathToken(candidate)
    if (
      !path ||
      knownPaths.has(path) ||
      (!isAbsolutePath(path) && isSuffixOfKnownPath(path, pathsByName.get(baseName(path))))
    )
      continue
    addKnown(path)
    const file = { id: path, name: baseName(path), ref: { path, ...scope } }
    videos.push({ id: `video:${path}`, kind: 'video', sourceId, isNamed: true, status: 'ready', file })
  }
  return videos
}

/**
 * Paths of videos that finished tool calls worked with or printed. Generated videos are left out, because they have
 * their own entries.
 */
const videosOfWork = memoizePerObject((activities: readonly ThreadActivity[]): readonly string[] =>
  [...toolCalls(activities).values()].flatMap(({ done, itemType, filePath, changedFiles = [], output }) => {
    if (!done || itemType === 'image_generation') return []
    const paths = [filePath ?? '', ...changedFiles.map(file => file.path)]
    return [...paths, ...extractAbsolutePathsFromText(output)].filter(isVideo)
  }),
)

/** Whether a known path ends with `path`. True for "out/demo.mp4" if "/home/me/shop/out/demo.mp4" is known. */
export function isSuffixOfKnownPath(path: string, knownPaths: readonly string[] = []): boolean {
  return knownPaths.some(each => each.endsWith(`/${path}`))
}

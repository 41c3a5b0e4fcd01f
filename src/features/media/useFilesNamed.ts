// Which of the files that replies name there are, and where they lie.
import { useSyncExternalStore } from 'react'
import { perPairing, useOfPairing } from '@/features/connection/perPairing'
import { computerMemory } from '@/features/connection/thisPhone'
import type { FileEntry, PathRef } from '@/tarn/conversation/types'
import { fileKind, fileViewer } from '@/tarn/files/kinds'
import { isAbsoluteLocalPath } from '@/tarn/files/localPaths'
import { SharedAnswers } from '@/tarn/media/sharedAnswers'
import { id, list, record } from '@/tarn/shapes/shapes'
import { afterPaint } from '@/ui/activity/afterPaint'
import { useAnswers } from './useMediaInfo'
import { useAsker } from './useMediaSource'

const KEPT_AS = 'files named'
const MOST_KEPT = 200

/** What was found last has its place at the next start too, before the computer answers. */
const placesOf = perPairing(({ computer }) => {
  const memory = computerMemory.of(computer?.id ?? '')
  const answers = new SharedAnswers<string | null>(1000)
  let found = memory.read(KEPT_AS, list(record({ key: id, path: id }))) ?? []
  for (const { key, path } of found) answers.put(key, path)
  const keep = (key: string, path: string | null) => {
    found = found.filter(each => each.key !== key)
    if (path) found = [...found, { key, path }].slice(-MOST_KEPT)
    const last = found
    afterPaint(() => last === found && memory.keep(KEPT_AS, found))
  }
  return { answers, keep }
})

/** "Next.js" reads like a file: what is only a word of a reply counts as one once the computer has found it. */
export function useFilesNamed(files: readonly FileEntry[]): readonly FileEntry[] {
  const { command } = useAsker()
  const { answers, keep } = useOfPairing(placesOf)
  const asked = files.flatMap(file => askedOf(file) ?? [])
  const answerTo = useAnswers(answers, asked, async ({ path, named = path, ...place }, key) => {
    const question = { projectId: '', ...place, paths: [named], guesses: [path] }
    const [found = null] = (await command('project.resolveFiles', question)).paths
    keep(key, found)
    return found
  })
  const read = () =>
    JSON.stringify(
      asked.map(ref => {
        const answer = answerTo(ref)
        return answer && 'value' in answer ? { path: answer.value } : {}
      }),
    )
  const told: { path?: string | null }[] = JSON.parse(useSyncExternalStore(answers.subscribe, read, read))
  return files.flatMap(file => {
    const ref = askedOf(file)
    if (!ref) return file
    const { path } = told[asked.indexOf(ref)] ?? {}
    if (path === undefined) return ref.named ? [] : file
    const { named: _, ...plain } = ref
    return path ? { ...file, ref: { ...plain, path } } : []
  })
}

/** Of others than texts the computer tells by itself whether they are there. */
function askedOf({ name, mimeType, size, ref }: FileEntry): PathRef | null {
  if (!('path' in ref) || size !== undefined) return null
  const isText = fileViewer(fileKind(name, mimeType)) === 'code'
  return ref.named || (isText && isAbsoluteLocalPath(ref.path)) ? ref : null
}

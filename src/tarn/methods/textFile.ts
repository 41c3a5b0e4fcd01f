// The text of a file on the computer.
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import { grantFor } from '../adapter/grantFor'
import type { PathRef } from '../conversation/types'
import { type FileKind, fileKind, fileViewer } from '../files/kinds'
import type { MediaRef } from '../files/mediaRef'
import { baseName, callsAnotherHost, isAbsolutePath, joinPath, relativeInsideDir } from '../files/paths'
import { fileText, withoutMark } from '../files/shapes'
import { flag, optional, or, record, text } from '../shapes/shapes'
import { fileMeant, pathOutside, projectFolderOf } from './filesMeant'
import { libraryItem } from './library'
import { sourceOf, unloadable } from './media'

export interface FileContent {
  /** To show: inside the project, or the file's name. */
  path: string
  /** Empty for a file that is no text. */
  text: string
  /**
   * True when `text` is only the beginning: by the computer's word, or because `readOver` has cut
   * it.
   */
  truncated: boolean
  kind: FileKind
  /** Where the computer told it. */
  size?: number
  /** Where it lies, if it was named by a path. */
  ref?: PathRef
}

interface FileQuestion {
  ref: MediaRef
  name?: string
}

/**
 * Without a `relativePath` in the answer, `readText` shows the path that it was called with.
 */
const sentText = record({
  relativePath: optional(text),
  contents: or(fileText, ''),
  truncated: or(flag, false),
})

/**
 * Holds only for what `readOver` fetches. Counted in UTF-16 units, as `length` does.
 */
const MOST_CHARACTERS = 1_000_000

export const textFileModule = {
  methods: {
    'project.file': (computer: Computer, { ref, name }: FileQuestion) => readFile(computer, ref, name),
  },
} satisfies FeatureModule

/**
 * Which key the ref has decides the way. The kind is settled first, by name, so that nothing is
 * asked of the computer for the contents of a file that isn't shown as text.
 */
async function readFile(computer: Computer, ref: MediaRef, name?: string): Promise<FileContent> {
  if ('mediaAssetPath' in ref) return notText(name || ref.mediaAssetPath, 'file')
  if ('attachmentId' in ref) return readOver(computer, ref, name || ref.attachmentId)
  if ('libraryId' in ref) {
    const { path, title, mimeType, size } = await libraryItem(computer, ref.libraryId)
    const kind = fileKind(title, mimeType)
    const content =
      fileViewer(kind) === 'code' ? await readGranted(computer, path, title) : notText(title, kind)
    // The library's title and type tell the kind better than the path, by which `readText` judges.
    // Only 'file' is kept from there, as that is also what a binary file turns out to be.
    return { ...content, kind: content.kind === 'file' ? 'file' : kind, size }
  }
  const kind = fileKind(ref.path)
  if (fileViewer(kind) !== 'code') return notText(ref.path, kind)
  const meant = await fileMeant(computer, ref)
  return { ...(await readMeant(computer, meant)), ref: meant }
}

/**
 * Tries the ways in order: a grant for a path outside, the project's folder for one inside, and
 * the chat when no folder is known.
 */
async function readMeant(computer: Computer, ref: PathRef): Promise<FileContent> {
  const { path, threadId } = ref
  const cwd = await projectFolderOf(computer, ref)
  // Has to come before the grant and the reading, as either would hand the path to the computer.
  if (callsAnotherHost(path, cwd)) return unloadable()
  const outside = pathOutside(computer, ref, cwd)
  if (outside !== null) return readGranted(computer, outside)
  // '/work/p/a/b.ts' in '/work/p' becomes 'a/b.ts'; a path that is relative already stays as it
  // is.
  const relativePath = (isAbsolutePath(path) && relativeInsideDir(path, cwd ?? '')) || path
  if (cwd) return readText(computer, { cwd, relativePath }, path)
  return threadId ? readOver(computer, ref, path) : unloadable()
}

/** Outside of the projects the computer hands out files one by one. */
async function readGranted(computer: Computer, path: string, name = baseName(path)): Promise<FileContent> {
  // '/etc/b.ts' gives '/etc'. The last slash goes only if something stands before it, so '/b.ts'
  // gives '/' and not an empty folder.
  const cwd = path.slice(0, -baseName(path).length).replace(/(.)[\\/]$/, '$1')
  const previewGrant = await grantFor(computer, path)
  const content = await readText(computer, { cwd, relativePath: baseName(path), previewGrant }, path)
  return { ...content, path: name }
}

async function readText(
  computer: Computer,
  question: { cwd: string; relativePath: string; previewGrant?: string },
  path: string,
): Promise<FileContent> {
  const kind = fileKind(path)
  if (fileViewer(kind) !== 'code') return notText(path, kind)
  try {
    const {
      relativePath = path,
      contents,
      truncated,
    } = await computer.ask('projects.readFile', question, sentText)
    return { path: relativePath, text: contents, truncated, kind }
  } catch (failure) {
    // Only the message tells a binary file from other failures, which go on to the caller.
    if (failure instanceof Error && saysBinary(failure.message, question)) return notText(path, 'file')
    throw failure
  }
}

/** What the file is called doesn't count: "binary_search.py" may just not be there. */
function saysBinary(message: string, { cwd, relativePath }: { cwd: string; relativePath: string }): boolean {
  // From the whole to the parts: were the base name struck out first, 'binary/x.ts' would no
  // longer be found whole, and its 'binary/' would stay in the message.
  const names = [joinPath(cwd, relativePath), relativePath, baseName(relativePath), cwd]
  // A name without a dot or slash stays, since it may be a plain word: striking out 'Binary' would
  // also take it from "This is a Binary file."
  const said = names.reduce((left, name) => (/[./\\]/.test(name) ? left.replaceAll(name, '') : left), message)
  return /binary/i.test(said)
}

async function readOver(computer: Computer, ref: MediaRef, path: string): Promise<FileContent> {
  const kind = fileKind(path)
  if (fileViewer(kind) !== 'code') return notText(path, kind)
  const { uri, headers } = await sourceOf(computer, ref, 'path' in ref)
  const reply = await computer.phone.fetch(uri, { headers })
  if (!reply.ok) return unloadable()
  // Taken off before the text is measured, so the mark doesn't count towards the limit.
  const text = withoutMark(await reply.text())
  // A text of exactly 1,000,000 is whole; with one more it loses its last character and counts as
  // truncated.
  return { path, text: text.slice(0, MOST_CHARACTERS), truncated: text.length > MOST_CHARACTERS, kind }
}

const notText = (path: string, kind: FileKind): FileContent => ({ path, text: '', truncated: false, kind })

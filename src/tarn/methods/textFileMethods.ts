// Reads the text of a file on the computer.
import type { ComputerClient } from '../adapter/computerClient'
import type { FeatureModule } from '../adapter/computerFeatureModule'
import { fetchWithTimeout } from '../adapter/fetchWithTimeout'
import { requestFilePreviewGrant } from '../adapter/requestFilePreviewGrant'
import type { FilePathRef } from '../conversation/conversationTypes'
import { type FileKind, fileKind, fileViewer } from '../files/fileKind'
import { fileTextShape, removeByteOrderMark } from '../files/fileShapes'
import type { MediaRef } from '../files/mediaRef'
import {
  baseName,
  isAbsolutePath,
  isNetworkPathOutsideProject,
  joinPath,
  relativeInsideDir,
} from '../files/paths'
import { flag, optional, or, record, text } from '../shapes/shapes'
import { libraryItem } from './libraryMethods'
import { mediaSource, throwCannotLoadFile } from './mediaFileMethods'
import { findProjectFolder, pathOutsideProject, resolveMentionedFile } from './resolveMentionedFiles'

export interface FileContent {
  /** The path to show: relative to the project, or just the file's name. */
  path: string
  /** Empty if the file isn't a text file. */
  text: string
  truncated: boolean
  kind: FileKind
  /** Undefined if the computer didn't report the size. */
  size?: number
  /** The location of the file, if the request named it by a path. */
  ref?: FilePathRef
}

interface FileParams {
  ref: MediaRef
  name?: string
}

const fileResponse = record({
  relativePath: optional(text),
  contents: or(fileTextShape, ''),
  truncated: or(flag, false),
})

const MAX_CHARS = 1_000_000
/** Binary files have a NUL character near their start. In text files, such as logs, a NUL may occur further down. */
const CHARS_TO_CHECK_FOR_NUL = 8000
/** Long enough for a large file on a slow mobile connection. */
const DOWNLOAD_TIMEOUT_MS = 300_000

export const textFileModule = {
  methods: {
    'project.file': (computer: ComputerClient, { ref, name }: FileParams) => readFile(computer, ref, name),
  },
} satisfies FeatureModule

async function readFile(computer: ComputerClient, ref: MediaRef, name?: string): Promise<FileContent> {
  if ('mediaAssetPath' in ref) return withoutText(name || ref.mediaAssetPath, 'file')
  if ('attachmentId' in ref) return readOverHttp(computer, ref, name || ref.attachmentId)
  if ('libraryId' in ref) {
    const { path, title, mimeType, size } = await libraryItem(computer, ref.libraryId)
    const kind = fileKind(title, mimeType)
    const content =
      fileViewer(kind) === 'code' ? await readWithGrant(computer, path, title) : withoutText(title, kind)
    return { ...content, kind: content.kind === 'file' ? 'file' : kind, size }
  }
  const kind = fileKind(ref.path)
  if (fileViewer(kind) !== 'code') return withoutText(ref.path, kind)
  const resolved = await resolveMentionedFile(computer, ref)
  return { ...(await readResolvedFile(computer, resolved)), ref: resolved }
}

async function readResolvedFile(computer: ComputerClient, ref: FilePathRef): Promise<FileContent> {
  const { path, threadId } = ref
  const cwd = await findProjectFolder(computer, ref)
  if (isNetworkPathOutsideProject(path, cwd)) return throwCannotLoadFile()
  const outsidePath = pathOutsideProject(computer, ref, cwd)
  if (outsidePath !== null) return readWithGrant(computer, outsidePath)
  const relativePath = (isAbsolutePath(path) && relativeInsideDir(path, cwd ?? '')) || path
  if (cwd) return readText(computer, { cwd, relativePath }, path)
  return threadId ? readOverHttp(computer, ref, path) : throwCannotLoadFile()
}

/**
 * Reads a file outside of all projects. The phone needs a grant for each such file, which is a permission to read only
 * this file.
 */
async function readWithGrant(
  computer: ComputerClient,
  path: string,
  name = baseName(path),
): Promise<FileContent> {
  // Keep the separator of a root folder, because "C:" without one is the current folder of the drive.
  const cwd = path.slice(0, -baseName(path).length).replace(/([^:])[\\/]$/, '$1')
  const previewGrant = await requestFilePreviewGrant(computer, path)
  const content = await readText(computer, { cwd, relativePath: baseName(path), previewGrant }, path)
  return { ...content, path: name }
}

/** Reads a file in the folder `cwd`. The text is empty if the file isn't a text file; `kind` says what it is. */
export async function readText(
  computer: ComputerClient,
  payload: { cwd: string; relativePath: string; previewGrant?: string },
  path: string,
): Promise<FileContent> {
  const kind = fileKind(path)
  if (fileViewer(kind) !== 'code') return withoutText(path, kind)
  try {
    const {
      relativePath = path,
      contents,
      truncated,
    } = await computer.query('projects.readFile', payload, fileResponse)
    return { path: relativePath, text: contents, truncated, kind }
  } catch (failure) {
    if (failure instanceof Error && isBinaryError(failure.message, payload)) return withoutText(path, 'file')
    throw failure
  }
}

/**
 * Whether the error means that the file isn't a text file. File names in the message are ignored, because an error
 * about "binary_search.py" says nothing about its format.
 */
function isBinaryError(
  message: string,
  { cwd, relativePath }: { cwd: string; relativePath: string },
): boolean {
  const names = [joinPath(cwd, relativePath), relativePath, baseName(relativePath), cwd]
  const withoutNames = names.reduce(
    (remainingText, name) => (/[./\\]/.test(name) ? remainingText.replaceAll(name, '') : remainingText),
    message,
  )
  return /binary/i.test(withoutNames)
}

async function readOverHttp(computer: ComputerClient, ref: MediaRef, path: string): Promise<FileContent> {
  const kind = fileKind(path)
  if (fileViewer(kind) !== 'code') return withoutText(path, kind)
  const { uri, headers } = await mediaSource(computer, ref, 'path' in ref)
  const contents = await fetchWithTimeout(computer.phone, DOWNLOAD_TIMEOUT_MS, uri, { headers }, response =>
    response.ok ? response.text() : throwCannotLoadFile(),
  )
  if (contents.slice(0, CHARS_TO_CHECK_FOR_NUL).includes('\0')) return withoutText(path, 'file')
  const text = removeByteOrderMark(contents)
  return { path, text: text.slice(0, MAX_CHARS), truncated: text.length > MAX_CHARS, kind }
}

const withoutText = (path: string, kind: FileKind): FileContent => ({
  path,
  text: '',
  truncated: false,
  kind,
})

// The files of the computer: folders, texts, searches, and pictures over HTTP.
import { randomUUID } from 'node:crypto'
import path from 'node:path'
import { HOME } from '../machine/disk.ts'
import type { Area } from '../service/area.ts'
import { type Fields, list, numberOr, optionalText, text } from '../service/fields.ts'
import { Refusal } from '../service/refusal.ts'
import type { Workspace } from '../workspace/workspace.ts'
import { fileAnswer } from './attachments.ts'

const TEXT_LIMIT = 1_000_000

const kinds: ReadonlyMap<string, string> = new Map([
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.svg', 'image/svg+xml'],
  ['.mp4', 'video/mp4'],
  ['.webm', 'video/webm'],
  ['.mp3', 'audio/mpeg'],
  ['.wav', 'audio/wav'],
  ['.html', 'text/html; charset=utf-8'],
  ['.md', 'text/markdown; charset=utf-8'],
  ['.csv', 'text/csv; charset=utf-8'],
  ['.json', 'application/json'],
])

export function filesArea({ disk, projects }: Workspace): Area {
  /** Grants for single files outside of every project, good until the desktop closes. */
  const grants = new Map<string, string>()

  /** A file is read in a project, or with a grant for exactly that file. */
  function readable(cwd: string | undefined, asked: string, grant: string | undefined): string {
    const file = path.posix.resolve(cwd ?? HOME, asked)
    const allowed =
      (grant && grants.get(grant) === file) ||
      projects.now.some(
        project => project.kind === 'project' && file.startsWith(`${project.workspaceRoot}/`),
      ) ||
      file.startsWith(`${HOME}/.worktrees/`)
    if (!allowed)
      throw new Refusal(`${asked} is outside of the workspace.`, { code: 'FORBIDDEN', status: 403 })
    return file
  }

  const foldersOf = (payload: Fields) =>
    path.posix.join(text(payload, 'cwd'), optionalText(payload, 'relativePath') ?? '')

  return {
    requests: {
      'projects.listDirectories': payload => ({
        entries: disk
          .list(foldersOf(payload))
          .filter(entry => entry.kind === 'directory' || payload.includeFiles === true),
      }),
      'projects.readFile'(payload) {
        const relativePath = text(payload, 'relativePath')
        const file = readable(text(payload, 'cwd'), relativePath, optionalText(payload, 'previewGrant'))
        const bytes = disk.bytes(file)
        if (bytes.subarray(0, 8000).includes(0))
          throw new Refusal('This is a binary file.', { code: 'BINARY' })
        const contents = bytes.toString('utf8')
        return {
          relativePath,
          contents: contents.slice(0, TEXT_LIMIT),
          truncated: contents.length > TEXT_LIMIT,
        }
      },
      'projects.searchEntries'(payload) {
        const words = text(payload, 'query').toLowerCase()
        const found = disk.files(text(payload, 'cwd')).filter(file => file.toLowerCase().includes(words))
        const entries = found
          .slice(0, numberOr(payload, 'limit', 50))
          .map(file => ({ path: file, kind: 'file' }))
        return { entries, truncated: found.length > entries.length }
      },
      'projects.searchContent'(payload) {
        const cwd = text(payload, 'cwd')
        const words = text(payload, 'query').toLowerCase()
        const limit = numberOr(payload, 'limit', 60)
        const matches = disk.files(cwd).flatMap(file => {
          const bytes = disk.bytes(`${cwd}/${file}`)
          if (bytes.includes(0)) return []
          return bytes
            .toString('utf8')
            .split('\n')
            .map((lineText, index) => ({ path: file, lineNumber: index + 1, lineText }))
            .filter(each => each.lineText.toLowerCase().includes(words))
        })
        return { matches: matches.slice(0, limit), truncated: matches.length > limit }
      },
      'projects.resolveWorkspaceFileReferences'(payload) {
        const cwd = text(payload, 'cwd')
        const relativePaths = list(payload, 'relativePaths').map(each => {
          const file = path.posix.resolve(cwd, String(each))
          return file.startsWith(`${cwd}/`) && disk.isFile(file) ? file.slice(cwd.length + 1) : null
        })
        return { relativePaths }
      },
      'projects.createLocalFilePreviewGrant'(payload) {
        const file = path.posix.normalize(text(payload, 'path'))
        if (!disk.isFile(file)) throw new Refusal(`There is no file ${file}.`, { code: 'NOT_FOUND' })
        const grant = randomUUID()
        grants.set(grant, file)
        return { grant }
      },
    },
    routes: [
      {
        at: 'GET /api/local-image',
        answer({ url }) {
          const asked = url.searchParams
          const name = asked.get('path') ?? ''
          const file = readable(asked.get('cwd') ?? undefined, name, asked.get('grant') ?? undefined)
          const kind = kinds.get(path.extname(file).toLowerCase()) ?? 'application/octet-stream'
          return fileAnswer(disk.bytes(file), kind, path.posix.basename(file), url)
        },
      },
    ],
  }
}

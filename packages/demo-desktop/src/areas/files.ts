// The files of the computer: folders, texts, searches, and pictures over HTTP.
import path from 'node:path'
import { mimeTypeOf } from '../machine/mimeTypes.ts'
import type { Area } from '../service/area.ts'
import { type Fields, list, numberOr, optionalText, text } from '../service/fields.ts'
import { Refusal } from '../service/refusal.ts'
import type { OpenFiles } from '../workspace/openFiles.ts'
import type { Workspace } from '../workspace/workspace.ts'
import { fileAnswer } from './attachments.ts'

const TEXT_LIMIT = 1_000_000

export function filesArea(workspace: Workspace, open: OpenFiles): Area {
  const { disk } = workspace
  const folderOf = (payload: Fields) => workspace.folder(text(payload, 'cwd'))
  const folderBelow = (payload: Fields) =>
    workspace.folder(path.posix.join(text(payload, 'cwd'), optionalText(payload, 'relativePath') ?? ''))

  return {
    requests: {
      'projects.listDirectories': payload => ({
        entries: disk
          .list(folderBelow(payload))
          .filter(entry => entry.kind === 'directory' || payload.includeFiles === true),
      }),
      'projects.readFile'(payload) {
        const relativePath = text(payload, 'relativePath')
        const file = open.readable(text(payload, 'cwd'), relativePath, optionalText(payload, 'previewGrant'))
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
        const found = disk.files(folderOf(payload)).filter(file => file.toLowerCase().includes(words))
        const entries = found
          .slice(0, numberOr(payload, 'limit', 50))
          .map(file => ({ path: file, kind: 'file' }))
        return { entries, truncated: found.length > entries.length }
      },
      'projects.searchContent'(payload) {
        const cwd = folderOf(payload)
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
        const cwd = folderOf(payload)
        const relativePaths = list(payload, 'relativePaths').map(each => {
          const file = path.posix.resolve(cwd, String(each))
          return file.startsWith(`${cwd}/`) && disk.isFile(file) ? file.slice(cwd.length + 1) : null
        })
        return { relativePaths }
      },
      'projects.createLocalFilePreviewGrant': (payload, { deviceId }) => ({
        grant: open.grant(text(payload, 'path'), deviceId),
      }),
    },
    routes: [
      {
        at: 'GET /api/local-image',
        answer({ url }) {
          const file = open.asked(url.searchParams)
          return fileAnswer(disk.bytes(file), mimeTypeOf(file), path.posix.basename(file), url)
        },
      },
    ],
  }
}

// Files on the computer: folder listings, text files, searches, and images over HTTP.
import path from 'node:path'
import { mimeTypeOf } from '../machine/mimeTypes.ts'
import type { ApiEndpoints } from '../service/endpoints.ts'
import {
  type JsonObject,
  readListField,
  readNumberFieldOrDefault,
  readOptionalTextField,
  readTextField,
} from '../service/fields.ts'
import { RequestError } from '../service/requestError.ts'
import type { DesktopWorkspace } from '../workspace/desktopWorkspace.ts'
import type { FileAccessControl } from '../workspace/fileAccessControl.ts'
import { createFileResponse } from './attachments.ts'

/**
 * Counts UTF-16 units of the decoded string, not bytes, so a file with many multi-byte characters
 * may be larger than this on disk and still be returned whole.
 */
const MAX_TEXT_LENGTH = 1_000_000

/**
 * Handlers turn the `cwd` of a payload into a folder through `workspace.resolveAllowedFolder`, or
 * into a single file through `fileAccess`, before they touch the disk. A new handler has to do the
 * same, because the disk calls here receive whatever path they are given.
 */
export function fileEndpoints(workspace: DesktopWorkspace, fileAccess: FileAccessControl): ApiEndpoints {
  const { disk } = workspace
  const requestedFolder = (payload: JsonObject) =>
    workspace.resolveAllowedFolder(readTextField(payload, 'cwd'))
  // Joins the two parts before the check, so that ".." is already resolved when the folder is
  // judged: "/work/app" with "../notes" is checked as "/work/notes". Without `relativePath`, the
  // result is `cwd` itself.
  const requestedSubfolder = (payload: JsonObject) =>
    workspace.resolveAllowedFolder(
      path.posix.join(readTextField(payload, 'cwd'), readOptionalTextField(payload, 'relativePath') ?? ''),
    )

  return {
    requests: {
      'projects.listDirectories': payload => ({
        entries: disk
          .listFolder(requestedSubfolder(payload))
          .filter(entry => entry.kind === 'directory' || payload.includeFiles === true),
      }),
      'projects.readFile'(payload) {
        const relativePath = readTextField(payload, 'relativePath')
        const file = fileAccess.resolveAllowedPath(
          readTextField(payload, 'cwd'),
          relativePath,
          readOptionalTextField(payload, 'previewGrant'),
        )
        const bytes = disk.readBytes(file)
        // One zero byte among the first 8000 marks the file as binary. A zero byte further on
        // doesn't, and such a file is returned as text.
        if (bytes.subarray(0, 8000).includes(0))
          throw new RequestError('This is a binary file.', { code: 'BINARY' })
        const contents = bytes.toString('utf8')
        return {
          relativePath,
          contents: contents.slice(0, MAX_TEXT_LENGTH),
          truncated: contents.length > MAX_TEXT_LENGTH,
        }
      },
      'projects.searchEntries'(payload) {
        const query = readTextField(payload, 'query').toLowerCase()
        // The query is compared with the whole path relative to the folder, so "src" also finds
        // "src/lamp.ts" through its folder name.
        const found = disk
          .listFilesRecursively(requestedFolder(payload))
          .filter(file => file.toLowerCase().includes(query))
        const entries = found
          .slice(0, readNumberFieldOrDefault(payload, 'limit', 50))
          .map(file => ({ path: file, kind: 'file' }))
        // `found` still holds the matches beyond the limit. With 70 matches and a limit of 50, 50
        // entries go out and `truncated` is true.
        return { entries, truncated: found.length > entries.length }
      },
      'projects.searchContent'(payload) {
        const cwd = requestedFolder(payload)
        const query = readTextField(payload, 'query').toLowerCase()
        const limit = readNumberFieldOrDefault(payload, 'limit', 60)
        // Reads each listed file and collects all matching lines before the limit applies. That is
        // how `truncated` can tell whether more matches exist, but the cost grows with the folder,
        // not with the limit.
        const matches = disk.listFilesRecursively(cwd).flatMap(file => {
          const bytes = disk.readBytes(`${cwd}/${file}`)
          // Here a zero byte anywhere excludes the file, and it is skipped silently so that one
          // binary file doesn't fail the whole search.
          if (bytes.includes(0)) return []
          return bytes
            .toString('utf8')
            .split('\n')
            .map((lineText, index) => ({ path: file, lineNumber: index + 1, lineText }))
            .filter(each => each.lineText.toLowerCase().includes(query))
        })
        return { matches: matches.slice(0, limit), truncated: matches.length > limit }
      },
      'projects.resolveWorkspaceFileReferences'(payload) {
        const cwd = requestedFolder(payload)
        // The result has one item per input, in the same order, with null for a reference that
        // isn't a file inside `cwd`. With `cwd` "/work/app", "./src/../a.ts" becomes "a.ts", while
        // "/etc/hosts" becomes null. The slash in the prefix test keeps a sibling such as
        // "/work/app2/a.ts" out.
        const relativePaths = readListField(payload, 'relativePaths').map(each => {
          const file = path.posix.resolve(cwd, String(each))
          return file.startsWith(`${cwd}/`) && disk.isFile(file) ? file.slice(cwd.length + 1) : null
        })
        return { relativePaths }
      },
      'projects.createLocalFilePreviewGrant': (payload, { deviceId }) => ({
        grant: fileAccess.createGrantToken(readTextField(payload, 'path'), deviceId),
      }),
    },
    routes: [
      {
        pattern: 'GET /api/local-image',
        respond({ url }) {
          const file = fileAccess.resolveRequestedPath(url.searchParams)
          return createFileResponse(disk.readBytes(file), mimeTypeOf(file), path.posix.basename(file), url)
        },
      },
    ],
  }
}

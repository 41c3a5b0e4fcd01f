// Which files phones may read: those of projects, and single other ones with a grant.
import { randomUUID } from 'node:crypto'
import path from 'node:path'
import { DEMO_HOME_FOLDER } from '../machine/demoDisk.ts'
import { RequestError } from '../service/requestError.ts'
import type { Workspace } from './workspace.ts'

export class FileAccessControl {
  private readonly workspace: Workspace
  /** Good until the desktop closes, or its device is removed. */
  private readonly grants = new Map<string, { file: string; deviceId: string }>()

  constructor(workspace: Workspace) {
    this.workspace = workspace
  }

  createFileGrant(requestedPath: string, deviceId: string): string {
    const file = path.posix.normalize(requestedPath)
    if (!this.workspace.disk.isFile(file))
      throw new RequestError(`There is no file ${file}.`, { code: 'NOT_FOUND' })
    const grant = randomUUID()
    this.grants.set(grant, { file, deviceId })
    return grant
  }

  revokeFileGrants(deviceId: string): void {
    for (const [grant, given] of this.grants) if (given.deviceId === deviceId) this.grants.delete(grant)
  }

  /** Undefined for a grant that nobody gave. */
  findGrantedFile(grant: string): string | undefined {
    return this.grants.get(grant)?.file
  }

  /** A file is read in a project, or with a grant for exactly that file. */
  resolveReadableFile(cwd: string | undefined, requestedPath: string, grant: string | undefined): string {
    const file = path.posix.resolve(cwd ?? DEMO_HOME_FOLDER, requestedPath)
    if ((grant && this.findGrantedFile(grant) === file) || this.workspace.isInProject(file)) return file
    throw new RequestError(`${requestedPath} is outside the workspace.`, { code: 'FORBIDDEN', status: 403 })
  }

  /** As addresses name one: "path", "cwd" and "grant". */
  resolveRequestedFile(query: URLSearchParams): string {
    return this.resolveReadableFile(
      query.get('cwd') ?? undefined,
      query.get('path') ?? '',
      query.get('grant') ?? undefined,
    )
  }
}

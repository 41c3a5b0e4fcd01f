// Decides which files phones may read: all files in projects, and other files for which there is a grant. A grant is a
// temporary permission for a single file.
import { randomUUID } from 'node:crypto'
import path from 'node:path'
import { DEMO_HOME_FOLDER } from '../machine/demoDisk.ts'
import { RequestError } from '../service/requestError.ts'
import type { DesktopWorkspace } from './desktopWorkspace.ts'

export class FileAccessControl {
  private readonly workspace: DesktopWorkspace
  /** A grant is valid until the desktop closes or the device is removed. */
  private readonly grants = new Map<string, { file: string; deviceId: string }>()

  constructor(workspace: DesktopWorkspace) {
    this.workspace = workspace
  }

  createGrantToken(requestedPath: string, deviceId: string): string {
    const file = path.posix.normalize(requestedPath)
    if (!this.workspace.disk.isFile(file))
      throw new RequestError(`There is no file ${file}.`, { code: 'NOT_FOUND' })
    const grant = randomUUID()
    this.grants.set(grant, { file, deviceId })
    return grant
  }

  revokeFileGrants(deviceId: string): void {
    for (const [grant, access] of this.grants) if (access.deviceId === deviceId) this.grants.delete(grant)
  }

  /** Returns undefined if the grant doesn't exist. */
  findGrantedPath(grantToken: string): string | undefined {
    return this.grants.get(grantToken)?.file
  }

  /**
   * Returns the file's absolute path if the file is in a project, or if `grantToken` is for exactly this file.
   * Otherwise throws.
   */
  resolveAllowedPath(cwd: string | undefined, requestedPath: string, grantToken: string | undefined): string {
    const file = path.posix.resolve(cwd ?? DEMO_HOME_FOLDER, requestedPath)
    if ((grantToken && this.findGrantedPath(grantToken) === file) || this.workspace.isInProject(file))
      return file
    throw new RequestError(`${requestedPath} is outside the workspace.`, { code: 'FORBIDDEN', status: 403 })
  }

  /**
   * Returns the file that a URL's parameters "path", "cwd" and "grant" refer to. Throws if phones may not read this
   * file.
   */
  resolveRequestedPath(query: URLSearchParams): string {
    return this.resolveAllowedPath(
      query.get('cwd') ?? undefined,
      query.get('path') ?? '',
      query.get('grant') ?? undefined,
    )
  }
}

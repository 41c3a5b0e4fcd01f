// Which files phones may read: those of projects, and single other ones with a grant.
import { randomUUID } from 'node:crypto'
import path from 'node:path'
import { HOME } from '../machine/disk.ts'
import { Refusal } from '../service/refusal.ts'
import type { Workspace } from './workspace.ts'

export class OpenFiles {
  private readonly workspace: Workspace
  /** Good until the desktop closes, or its device is removed. */
  private readonly grants = new Map<string, { file: string; deviceId: string }>()

  constructor(workspace: Workspace) {
    this.workspace = workspace
  }

  grant(asked: string, deviceId: string): string {
    const file = path.posix.normalize(asked)
    if (!this.workspace.disk.isFile(file))
      throw new Refusal(`There is no file ${file}.`, { code: 'NOT_FOUND' })
    const grant = randomUUID()
    this.grants.set(grant, { file, deviceId })
    return grant
  }

  forget(deviceId: string): void {
    for (const [grant, given] of this.grants) if (given.deviceId === deviceId) this.grants.delete(grant)
  }

  /** Undefined for a grant that nobody gave. */
  granted(grant: string): string | undefined {
    return this.grants.get(grant)?.file
  }

  /** A file is read in a project, or with a grant for exactly that file. */
  readable(cwd: string | undefined, asked: string, grant: string | undefined): string {
    const file = path.posix.resolve(cwd ?? HOME, asked)
    if ((grant && this.granted(grant) === file) || this.workspace.isInProject(file)) return file
    throw new Refusal(`${asked} is outside the workspace.`, { code: 'FORBIDDEN', status: 403 })
  }

  /** As addresses name one: "path", "cwd" and "grant". */
  asked(query: URLSearchParams): string {
    return this.readable(
      query.get('cwd') ?? undefined,
      query.get('path') ?? '',
      query.get('grant') ?? undefined,
    )
  }
}

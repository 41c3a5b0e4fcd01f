// Git for the sample projects. Phones work with real repositories on disk.
import { createHash } from 'node:crypto'
import { statSync } from 'node:fs'
import type { GitRunner } from '../machine/gitRunner.ts'
import type { ApiEndpoints, StreamSubscriber } from '../service/endpoints.ts'
import { type JsonObject, readListField, readOptionalTextField, readTextField } from '../service/fields.ts'
import { RequestError } from '../service/requestError.ts'
import type { DesktopWorkspace } from '../workspace/desktopWorkspace.ts'

/** Creates the sample repository in `folder` if it doesn't exist yet. Returns `folder`. */
type EnsureRepository = (folder: string) => string

const DIFF_ARGS_BY_SCOPE = new Map([
  ['workingTree', ['diff', 'HEAD']],
  ['staged', ['diff', '--cached']],
  ['unstaged', ['diff']],
])

/**
 * Options that make a diff show the real file contents in a standard format, whatever the project's git configuration
 * says.
 */
const PATCH_OPTIONS = ['--no-color', '--no-ext-diff', '--no-textconv', '--src-prefix=a/', '--dst-prefix=b/']

export function gitEndpoints(
  git: GitRunner,
  workspace: DesktopWorkspace,
  ensureRepository: EnsureRepository,
  plain: boolean,
): ApiEndpoints {
  const { disk } = workspace
  const requestedRepository = (payload: JsonObject) =>
    ensureRepository(workspace.resolveAllowedFolder(readTextField(payload, 'cwd')))

  async function listBranches(cwd: string) {
    const format = '--format=%(refname)%00%(HEAD)%00%(worktreepath)%00%(symref:lstrip=3)'
    const refs = (await git.runCommand(cwd, 'for-each-ref', format, 'refs/heads', 'refs/remotes'))
      .split('\n')
      .filter(Boolean)
      .map(line => line.split('\0'))
    const defaultBranch = refs.find(([ref]) => ref === 'refs/remotes/origin/HEAD')?.[3]
    return refs.flatMap(([ref = '', head, worktree]) => {
      if (ref.endsWith('/HEAD')) return []
      const isRemote = ref.startsWith('refs/remotes/')
      const name = ref.replace(/^refs\/(heads|remotes)\//, '')
      return [
        {
          name,
          current: head === '*',
          isDefault: name === (isRemote ? `origin/${defaultBranch}` : (defaultBranch ?? 'main')),
          isRemote,
          ...(worktree && { worktreePath: disk.toDemoPath(worktree) }),
        },
      ]
    })
  }

  /**
   * Phones request the status all the time, and starting git is slow. So this function runs git as rarely as possible.
   */
  async function readStatus(cwd: string) {
    const options = ['--porcelain=v2', '--branch', '--untracked-files=all', '--no-renames', '-z']
    const statusLines = splitNonEmpty(await git.runCommand(cwd, 'status', ...options), '\0')
    const valuesAfter = (start: string) =>
      statusLines.flatMap(line => (line.startsWith(start) ? [line.slice(start.length)] : []))
    // In git's output, 8 fields come before the path of a changed file, or 10 if the file has a conflict.
    const pathOf = (line: string) =>
      line
        .split(' ')
        .slice(line.startsWith('u') ? 10 : 8)
        .join(' ')
    const changed = new Set(statusLines.filter(line => /^[1u] /.test(line)).map(pathOf))
    const lineCountsByPath = new Map<string, { insertions: number; deletions: number }>()
    if (changed.size > 0) {
      // `git diff` would lock the index, which the next request may need. `git diff-index` doesn't, but it also lists
      // unchanged files, so ignore files that aren't in `changed`.
      const numbers = await git.runCommand(cwd, 'diff-index', 'HEAD', '--numstat', '-z', '--no-renames')
      for (const line of splitNonEmpty(numbers, '\0')) {
        const [added, removed, ...path] = line.split('\t')
        const name = path.join('\t')
        if (changed.has(name))
          lineCountsByPath.set(name, { insertions: Number(added) || 0, deletions: Number(removed) || 0 })
      }
    }
    for (const path of valuesAfter('? ')) {
      const content = readNewFile(`${cwd}/${path}`)?.content
      // Skip files that were deleted after git listed them.
      if (!content) continue
      // Plain desktops don't count the lines of new files.
      const insertions = plain || content.includes(0) ? 0 : content.toString().split('\n').length - 1
      lineCountsByPath.set(path, { insertions, deletions: 0 })
    }
    const [branch] = valuesAfter('# branch.head ')
    // For example "+1 -2": one commit ahead of the upstream and two behind. Missing if the branch has no upstream.
    const [upstream] = valuesAfter('# branch.ab ')
    const [aheadCount = 0, behindCount = 0] = upstream?.split(' ').map(count => Math.abs(Number(count))) ?? []
    return {
      branch: branch === '(detached)' ? null : branch,
      hasWorkingTreeChanges: lineCountsByPath.size > 0,
      workingTree: { files: [...lineCountsByPath].map(([path, count]) => ({ path, ...count })) },
      hasUpstream: upstream !== undefined,
      aheadCount,
      behindCount,
      pr: null,
    }
  }

  const listUntrackedFiles = async (cwd: string) =>
    splitNonEmpty(await git.runCommand(cwd, 'ls-files', '--others', '--exclude-standard', '-z'), '\0')

  /**
   * Reads a new file as git would add it. For a symbolic link, the content is the path that it points to. Returns null
   * if the file can't be read.
   */
  function readNewFile(file: string): NewFile | null {
    try {
      const link = disk.readSymbolicLink(file)
      if (link !== null) return { mode: '120000', content: Buffer.from(link) }
      const isProgram = statSync(disk.toRealPath(file)).mode & 0o100
      return { mode: isProgram ? '100755' : '100644', content: disk.readBytes(file) }
    } catch {
      return null
    }
  }

  async function createPatch(cwd: string, scope: string): Promise<string> {
    const tracked = await git.runCommand(cwd, ...diffArgs(scope), ...PATCH_OPTIONS)
    if (scope === 'staged') return tracked
    // Git omits new files from a diff, but users expect to see them.
    const added = (await listUntrackedFiles(cwd)).flatMap(path => {
      const file = readNewFile(`${cwd}/${path}`)
      return file ? newFileDiff(file, path) : []
    })
    return tracked + added.join('')
  }

  /** Returns a list of paths for each staged file: `["lamp.ts"]`, or `["old.ts", "new.ts"]` if the file was renamed. */
  async function stagedFiles(cwd: string): Promise<string[][]> {
    const fields = splitNonEmpty(await git.runCommand(cwd, 'diff', '--cached', '--name-status', '-z'), '\0')
    const files: string[][] = []
    while (fields.length > 0) files.push(fields.splice(0, /^[RC]/.test(fields[0]!) ? 3 : 2).slice(1))
    return files
  }

  function expectStaged(paths: readonly string[], staged: readonly string[]): void {
    const unstagedPath = paths.find(path => !staged.includes(path))
    if (unstagedPath !== undefined || paths.length === 0)
      throw new RequestError(`pathspec '${unstagedPath ?? ''}' did not match any staged file`)
  }

  /**
   * Commits only the given files, with the content that was staged. All other staged files stay staged. Refuses the old
   * path of a renamed file, as `git add` does.
   */
  async function commitStaged(cwd: string, paths: string[], subject: string): Promise<void> {
    const staged = await stagedFiles(cwd)
    expectStaged(
      paths,
      staged.map(file => file.at(-1)!),
    )
    const otherPaths = staged.filter(file => !paths.includes(file.at(-1)!)).flat()
    const savedIndexTree = (await git.runCommand(cwd, 'write-tree')).trim()
    try {
      if (otherPaths.length > 0)
        await git.runCommand(cwd, '--literal-pathspecs', 'reset', '--quiet', '--', ...otherPaths)
      await git.runCommand(cwd, 'commit', '--quiet', '--message', subject)
    } finally {
      if (otherPaths.length > 0) await git.runCommand(cwd, 'read-tree', savedIndexTree)
    }
  }

  async function listChangedPaths(cwd: string, scope: string): Promise<string[]> {
    const tracked = splitNonEmpty(await git.runCommand(cwd, ...diffArgs(scope), '--name-only', '-z'), '\0')
    return scope === 'staged' ? tracked : [...tracked, ...(await listUntrackedFiles(cwd))]
  }

  /**
   * Uses full ref names, such as "refs/heads/main". With a short name, the git configuration could redirect the push,
   * and a "+" at the start would force it.
   */
  async function pushBranch(cwd: string, branch: string): Promise<void> {
    const [remote, ref] = [
      await git.runCommandOrNull(cwd, 'config', 'remote.pushDefault'),
      `refs/heads/${branch}`,
    ]
    await git.runCommand(cwd, 'push', '--quiet', '--set-upstream', remote || 'origin', `${ref}:${ref}`)
  }

  async function runStackedAction(
    payload: JsonObject,
    action: string,
    actionId: string,
    subscriber: StreamSubscriber,
  ): Promise<void> {
    const sendProgress = (kind: string, more: object = {}) =>
      subscriber.send({ kind, actionId, action, ...more })
    try {
      const cwd = requestedRepository(payload)
      sendProgress('action_started')
      if (action === 'commit') {
        const paths = readPaths(payload, 'filePaths')
        const subject =
          readOptionalTextField(payload, 'commitMessage') ?? `Change ${paths.map(baseName).join(', ')}`
        await commitStaged(cwd, paths, subject)
        const commitSha = (await git.runCommand(cwd, 'rev-parse', 'HEAD')).trim()
        sendProgress('action_finished', {
          result: { commit: { status: 'created', commitSha, subject: firstLine(subject) } },
        })
      } else if (action === 'push') {
        const branch = (await git.runCommand(cwd, 'branch', '--show-current')).trim()
        await pushBranch(cwd, branch)
        sendProgress('action_finished', { result: { push: { status: 'pushed', branch } } })
      } else if (action === 'create_pr') {
        throw new RequestError(
          'None of the git remotes configured for this repository point to a known GitHub host.',
        )
      } else throw new RequestError(`Unknown action: ${action}`)
    } catch (error) {
      sendProgress('action_failed', { message: error instanceof Error ? error.message : String(error) })
    }
  }

  return {
    requests: {
      'git.status': async payload => readStatus(requestedRepository(payload)),
      async 'git.listBranches'(payload) {
        const cwd = requestedRepository(payload)
        const hasOriginRemote = (await git.runCommandOrNull(cwd, 'remote', 'get-url', 'origin')) !== null
        return { branches: await listBranches(cwd), hasOriginRemote }
      },
      async 'git.readWorkingTreeDiff'(payload) {
        return {
          patch: await createPatch(
            requestedRepository(payload),
            readOptionalTextField(payload, 'scope') ?? 'workingTree',
          ),
        }
      },
      async 'git.stageFiles'(payload) {
        const cwd = requestedRepository(payload)
        await git.runCommand(cwd, '--literal-pathspecs', 'add', '--all', '--', ...readPaths(payload, 'paths'))
      },
      async 'git.unstageFiles'(payload) {
        const cwd = requestedRepository(payload)
        const paths = readPaths(payload, 'paths')
        expectStaged(paths, (await stagedFiles(cwd)).flat())
        await git.runCommand(cwd, '--literal-pathspecs', 'reset', '--quiet', '--', ...paths)
      },
      async 'git.summarizeDiff'(payload) {
        const changed = await listChangedPaths(
          requestedRepository(payload),
          readOptionalTextField(payload, 'scope') ?? 'workingTree',
        )
        const title =
          changed.length === 1 ? `Change ${baseName(changed[0]!)}` : `Change ${changed.length} files`
        return {
          summary: `## Summary\n\n${title}\n\n## Files Changed\n\n${changed.map(name => `- ${baseName(name)}`).join('\n')}`,
        }
      },
      async 'git.pull'(payload) {
        await git.runCommand(requestedRepository(payload), 'pull', '--quiet', '--ff-only')
      },
      async 'git.checkout'(payload) {
        await git.runCommand(
          requestedRepository(payload),
          'switch',
          '--quiet',
          '--',
          readBranchName(payload, 'branch'),
        )
      },
      async 'git.createBranch'(payload) {
        const cwd = requestedRepository(payload)
        const branch = readBranchName(payload, 'branch')
        await git.runCommand(cwd, 'branch', '--', branch)
        if (payload.publish === true) await pushBranch(cwd, branch)
      },
      async 'git.createDetachedWorktree'(payload) {
        const cwd = requestedRepository(payload)
        const branch = readBranchName(payload, 'newBranch')
        const path = await git.addWorktree(cwd, branch, readOptionalTextField(payload, 'path'))
        return { worktree: { path, branch } }
      },
    },
    streams: {
      'git.runStackedAction'(payload, subscriber) {
        void runStackedAction(
          payload,
          readTextField(payload, 'action'),
          readTextField(payload, 'actionId'),
          subscriber,
        )
        return () => {}
      },
    },
  }
}

function diffArgs(scope: string): string[] {
  const args = DIFF_ARGS_BY_SCOPE.get(scope)
  if (!args) throw new RequestError(`Unknown scope: ${scope}`)
  return args
}

function readPaths(payload: JsonObject, field: string): string[] {
  const paths = readListField(payload, field)
  if (!paths.every(name => typeof name === 'string' && name !== ''))
    throw new RequestError(`${field} must be a list of paths`)
  return paths as string[]
}

/**
 * Quotes a path as git does in patches: `é.txt` becomes `"\303\251.txt"`. Paths without special characters stay
 * unchanged.
 */
function quotePath(path: string): string {
  if (/^[ !#-[\]-~]+$/.test(path)) return path
  const escaped = [...Buffer.from(path)].map(byte =>
    byte < 32 || byte > 126 || byte === 34 || byte === 92
      ? `\\${byte.toString(8).padStart(3, '0')}`
      : String.fromCharCode(byte),
  )
  return `"${escaped.join('')}"`
}

/** Rejects names that git could mistake for an option. */
function readBranchName(payload: JsonObject, field: string): string {
  const name = readTextField(payload, field).trim()
  if (!name || name.startsWith('-')) throw new RequestError(`'${name}' is not a valid branch name`)
  return name
}

interface NewFile {
  mode: '100644' | '100755' | '120000'
  content: Buffer
}

function newFileDiff({ mode, content: bytes }: NewFile, path: string): string {
  const name = quotePath(`b/${path}`)
  const blob = createHash('sha1').update(`blob ${bytes.length}\0`).update(bytes).digest('hex')
  const modeHeader = `diff --git ${quotePath(`a/${path}`)} ${name}\nnew file mode ${mode}\n`
  const header = `${modeHeader}index 0000000..${blob.slice(0, 7)}\n`
  if (bytes.includes(0)) return `${header}Binary files /dev/null and ${name} differ\n`
  const content = bytes.toString()
  if (!content) return header
  const rows = content.replace(/\n$/, '').split('\n')
  const end = content.endsWith('\n') ? '' : '\\ No newline at end of file\n'
  return `${header}--- /dev/null\n+++ ${name}\n@@ -0,0 +1,${rows.length} @@\n${rows.map(row => `+${row}\n`).join('')}${end}`
}

const splitNonEmpty = (output: string, separator: string) => output.split(separator).filter(Boolean)
const baseName = (path: string) => path.slice(path.lastIndexOf('/') + 1)
const firstLine = (message: string) => message.split('\n')[0]!

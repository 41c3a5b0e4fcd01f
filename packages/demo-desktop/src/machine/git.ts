// Runs git in the desktop's own home folder, blind to every repository and setting outside of it.
import { execFile } from 'node:child_process'
import { posix } from 'node:path'
import type { FaultInjector } from '../service/faultInjector.ts'
import { RequestError } from '../service/requestError.ts'
import { DEMO_HOME_FOLDER, type DemoDisk } from './demoDisk.ts'

const MAX_OUTPUT_BYTES = 20_000_000
const MAX_ARGUMENT_LENGTH = 30_000
const MAX_ARGUMENTS = 10_000

export class Git {
  private readonly disk: DemoDisk
  private readonly faults: FaultInjector

  constructor(disk: DemoDisk, faults: FaultInjector) {
    this.disk = disk
    this.faults = faults
  }

  /** The output of a git command; a refusal with git's own words when it fails. */
  runCommand(cwd: string, ...args: string[]): Promise<string> {
    return this.runCommandWithInput(cwd, null, ...args)
  }

  /** The same with something to read on its standard input. */
  async runCommandWithInput(cwd: string, input: Buffer | null, ...args: string[]): Promise<string> {
    const folder = this.disk.toRealPath(cwd)
    // Such a command can't even be started.
    if (
      args.some(arg => arg.includes('\0') || arg.length > MAX_ARGUMENT_LENGTH) ||
      args.length > MAX_ARGUMENTS
    )
      throw new RequestError('Git can’t use these names.')
    return new Promise((resolve, reject) => {
      const child = execFile(
        'git',
        args,
        {
          cwd: folder,
          env: { ...this.gitEnvironment(), NODE_ENV: 'production' },
          maxBuffer: MAX_OUTPUT_BYTES,
        },
        (error, stdout, stderr) => {
          if (!error) resolve(stdout)
          else
            reject(
              new RequestError((stderr || error.message).trim().replaceAll(this.disk.root, DEMO_HOME_FOLDER)),
            )
        },
      )
      // A command that ends before it has read everything says why in its own result.
      child.stdin?.on('error', () => {})
      child.stdin?.end(input ?? '')
    })
  }

  /** Like `runCommand`, null instead of a refusal. */
  async runCommandOrNull(cwd: string, ...args: string[]): Promise<string | null> {
    try {
      return (await this.runCommand(cwd, ...args)).trim()
    } catch {
      return null
    }
  }

  /** A copy of a project on a new branch, beside its own folder; its path. */
  async addWorktree(cwd: string, branch: string, path?: string): Promise<string> {
    const worktreePath =
      path ?? `${DEMO_HOME_FOLDER}/.worktrees/${posix.basename(cwd)}/${branch.replaceAll('/', '-')}`
    const add = ['worktree', 'add', '--quiet', '-b', branch, this.disk.toRealPath(worktreePath), 'HEAD']
    const { worktreeDelayMs } = this.faults
    if (worktreeDelayMs === 0) await this.runCommand(cwd, ...add)
    else {
      // Counted from here on: whoever sees the branch may end its trouble at once.
      const delayPassed = this.faults.delay(worktreeDelayMs, 'git.createDetachedWorktree')
      await this.runCommand(cwd, ...add, '--no-checkout')
      await this.simulatePartialCheckout(worktreePath)
      await delayPassed
      await this.runCommand(worktreePath, 'reset', '--quiet', '--hard')
    }
    return worktreePath
  }

  /** As with a large project: its branch is there, and half of its files, and git knows of none until the end. */
  private async simulatePartialCheckout(worktreePath: string): Promise<void> {
    const files = (await this.runCommand(worktreePath, 'ls-tree', '-r', '-z', '--name-only', 'HEAD')).split(
      '\0',
    )
    const half = files.slice(0, files.length / 2)
    await this.runCommand(
      worktreePath,
      '--literal-pathspecs',
      'restore',
      '--source=HEAD',
      '--worktree',
      '--',
      ...half,
    )
  }

  private gitEnvironment(): Record<string, string | undefined> {
    return {
      PATH: process.env.PATH,
      HOME: this.disk.root,
      // The desktop's folder may lie inside another repository, which must never be found.
      GIT_CEILING_DIRECTORIES: this.disk.root,
      GIT_CONFIG_NOSYSTEM: '1',
      GIT_CONFIG_GLOBAL: '/dev/null',
      GIT_TERMINAL_PROMPT: '0',
      // Who only looks must not be in the way of whoever stages a file just then.
      GIT_OPTIONAL_LOCKS: '0',
      GIT_AUTHOR_NAME: 'Demo',
      GIT_AUTHOR_EMAIL: 'demo@example.com',
      GIT_COMMITTER_NAME: 'Demo',
      GIT_COMMITTER_EMAIL: 'demo@example.com',
      LC_ALL: 'C',
    }
  }
}

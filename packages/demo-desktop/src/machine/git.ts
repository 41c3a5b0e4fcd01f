// Runs git in the desktop's own home folder, blind to every repository and setting outside of it.
import { execFile } from 'node:child_process'
import { posix } from 'node:path'
import { Refusal } from '../service/refusal.ts'
import type { Trouble } from '../service/trouble.ts'
import { type Disk, HOME } from './disk.ts'

const LIMIT = 20_000_000
const LONGEST_ARGUMENT = 30_000
const MOST_ARGUMENTS = 10_000

export class Git {
  private readonly disk: Disk
  private readonly trouble: Trouble

  constructor(disk: Disk, trouble: Trouble) {
    this.disk = disk
    this.trouble = trouble
  }

  /** The output of a git command; a refusal with git's own words when it fails. */
  run(cwd: string, ...args: string[]): Promise<string> {
    return this.feed(cwd, null, ...args)
  }

  /** The same with something to read on its standard input. */
  async feed(cwd: string, input: Buffer | null, ...args: string[]): Promise<string> {
    const folder = this.disk.real(cwd)
    // Such a command can't even be started.
    if (args.some(arg => arg.includes('\0') || arg.length > LONGEST_ARGUMENT) || args.length > MOST_ARGUMENTS)
      throw new Refusal('Git can’t use these names.')
    return new Promise((resolve, reject) => {
      const child = execFile(
        'git',
        args,
        { cwd: folder, env: { ...this.environment(), NODE_ENV: 'production' }, maxBuffer: LIMIT },
        (error, out, complaint) => {
          if (!error) resolve(out)
          else reject(new Refusal((complaint || error.message).trim().replaceAll(this.disk.root, HOME)))
        },
      )
      // A command that ends before it has read everything says why in its own result.
      child.stdin?.on('error', () => {})
      child.stdin?.end(input ?? '')
    })
  }

  /** Like `run`, null instead of a refusal. */
  async ask(cwd: string, ...args: string[]): Promise<string | null> {
    try {
      return (await this.run(cwd, ...args)).trim()
    } catch {
      return null
    }
  }

  /** A copy of a project on a new branch, beside its own folder; its path. */
  async addWorktree(cwd: string, branch: string, path?: string): Promise<string> {
    const place = path ?? `${HOME}/.worktrees/${posix.basename(cwd)}/${branch.replaceAll('/', '-')}`
    const add = ['worktree', 'add', '--quiet', '-b', branch, this.disk.real(place), 'HEAD']
    const { copyMs } = this.trouble
    if (copyMs === 0) await this.run(cwd, ...add)
    else {
      // Counted from here on: whoever sees the branch may end its trouble at once.
      const isDue = this.trouble.wait(copyMs, 'git.createDetachedWorktree')
      await this.run(cwd, ...add, '--no-checkout')
      await this.copyHalf(place)
      await isDue
      await this.run(place, 'reset', '--quiet', '--hard')
    }
    return place
  }

  /** As with a large project: its branch is there, and half of its files, and git knows of none until the end. */
  private async copyHalf(place: string): Promise<void> {
    const files = (await this.run(place, 'ls-tree', '-r', '-z', '--name-only', 'HEAD')).split('\0')
    const half = files.slice(0, files.length / 2)
    await this.run(place, '--literal-pathspecs', 'restore', '--source=HEAD', '--worktree', '--', ...half)
  }

  private environment(): Record<string, string | undefined> {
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

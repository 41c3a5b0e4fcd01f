// Runs git in the demo computer's home folder, isolated from all repositories and settings outside of it.
import { execFile } from 'node:child_process'
import { posix } from 'node:path'
import type { FaultInjector } from '../service/faultInjector.ts'
import { RequestError } from '../service/requestError.ts'
import { DEMO_HOME_FOLDER, type DemoDisk } from './demoDisk.ts'

const MAX_OUTPUT_BYTES = 20_000_000
const MAX_ARGUMENT_LENGTH = 30_000
const MAX_ARGUMENTS = 10_000

export class GitRunner {
  private readonly disk: DemoDisk
  private readonly faults: FaultInjector

  constructor(disk: DemoDisk, faults: FaultInjector) {
    this.disk = disk
    this.faults = faults
  }

  /** Returns the output of a git command. If the command fails, throws a `RequestError` with git's error message. */
  runCommand(cwd: string, ...args: string[]): Promise<string> {
    return this.runCommandWithInput(cwd, null, ...args)
  }

  /** Like `runCommand`, but also writes `input` to the command's standard input. */
  async runCommandWithInput(cwd: string, input: Buffer | null, ...args: string[]): Promise<string> {
    const folder = this.disk.toRealPath(cwd)
    // The operating system can't start a process whose arguments contain a null character, are too long or too many.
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
      // Ignore write errors. A command may end before it has read all input, and its own result says what went wrong.
      child.stdin?.on('error', () => {})
      child.stdin?.end(input ?? '')
    })
  }

  /** Returns the trimmed output of a git command, or null if the command fails. */
  async runCommandOrNull(cwd: string, ...args: string[]): Promise<string | null> {
    try {
      return (await this.runCommand(cwd, ...args)).trim()
    } catch {
      return null
    }
  }

  /** Creates a git worktree with a new branch, and returns its path. */
  async addWorktree(cwd: string, branch: string, path?: string): Promise<string> {
    const worktreePath =
      path ?? `${DEMO_HOME_FOLDER}/.worktrees/${posix.basename(cwd)}/${branch.replaceAll('/', '-')}`
    const addArguments = [
      'worktree',
      'add',
      '--quiet',
      '-b',
      branch,
      this.disk.toRealPath(worktreePath),
      'HEAD',
    ]
    const { worktreeDelayMs } = this.faults
    if (worktreeDelayMs === 0) await this.runCommand(cwd, ...addArguments)
    else {
      // Start the delay before git creates the branch. A test may clear all faults as soon as the branch exists, which
      // ends only delays that have already started.
      const delayPassed = this.faults.simulateRequestDelay(worktreeDelayMs, 'git.createDetachedWorktree')
      await this.runCommand(cwd, ...addArguments, '--no-checkout')
      await this.simulateCheckoutInProgress(worktreePath)
      await delayPassed
      await this.runCommand(worktreePath, 'reset', '--quiet', '--hard')
    }
    return worktreePath
  }

  /**
   * Simulates a large project that git is still copying: the branch and half of the files exist, but git's index is
   * empty.
   */
  private async simulateCheckoutInProgress(worktreePath: string): Promise<void> {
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
      // The desktop's folder may be inside another repository, which git must not find.
      GIT_CEILING_DIRECTORIES: this.disk.root,
      GIT_CONFIG_NOSYSTEM: '1',
      GIT_CONFIG_GLOBAL: '/dev/null',
      GIT_TERMINAL_PROMPT: '0',
      // Commands that only read must not lock the index, because another command may be staging a file.
      GIT_OPTIONAL_LOCKS: '0',
      GIT_AUTHOR_NAME: 'Demo',
      GIT_AUTHOR_EMAIL: 'demo@example.com',
      GIT_COMMITTER_NAME: 'Demo',
      GIT_COMMITTER_EMAIL: 'demo@example.com',
      LC_ALL: 'C',
    }
  }
}

// Simulates a git repository. Each command depends on the state that the previous commands have left.
import { KivaError } from '../../contract/diagramError.ts'

export const CommitType = { NORMAL: 0, REVERSE: 1, HIGHLIGHT: 2, MERGE: 3, CHERRY_PICK: 4 } as const
export type CommitType = (typeof CommitType)[keyof typeof CommitType]

export interface GitCommit {
  /** Unique. If the text repeats an id, the new commit gets a generated one. */
  id: string
  /** The id as the text contains it. */
  label: string
  message: string
  /** Index among all commits, in the order of their creation. */
  seq: number
  type: CommitType
  tags: readonly string[]
  /** Id of the previous commit. For merges and cherry-picks, the id of the other commit follows. */
  parents: readonly string[]
  branch: string
  /** Only for merges: the type that the text sets. It determines the appearance of the dot. */
  customType?: CommitType
  /** Only for merges: whether the text sets the id. */
  customId?: boolean
}

interface CommitCommand {
  type: 'commit'
  id?: string
  message?: string
  tags: string[]
  commitType?: CommitType
}

export type GitCommand =
  | CommitCommand
  | { type: 'branch'; name: string; order?: number }
  | { type: 'checkout'; name: string }
  | { type: 'merge'; name: string; id?: string; tags: string[]; commitType?: CommitType }
  | { type: 'cherry-pick'; id?: string; tags: string[]; parent?: string }

/** Multiplying consecutive numbers by this constant distributes them over all 32 bits. */
const ID_MULTIPLIER = 0x9e3779b1

export class GitRepository {
  /** Commits by id, in the order of their creation. */
  readonly commits = new Map<string, GitCommit>()
  /** The last commit with each label. */
  private readonly commitByLabel = new Map<string, GitCommit>()
  /** Id of each branch's last commit, or null if the branch has no commits. */
  readonly branches = new Map<string, string | null>()
  readonly warnings: string[] = []
  currentBranch: string
  head: GitCommit | null = null
  private readonly orderByBranch = new Map<string, number>()
  private seq = 0

  constructor(mainBranch: string, mainOrder: number) {
    this.currentBranch = mainBranch
    this.branches.set(mainBranch, null)
    this.orderByBranch.set(mainBranch, mainOrder)
  }

  /** Names of all branches, in the order of their lanes. A lane is the line with the commits of a branch. */
  get lanes(): string[] {
    return [...this.orderByBranch].sort(([, a], [, b]) => a - b).map(([name]) => name)
  }

  apply(command: GitCommand): void {
    if (command.type === 'commit') this.commit(command)
    else if (command.type === 'branch') this.branch(command.name, command.order)
    else if (command.type === 'checkout') this.checkout(command.name)
    else if (command.type === 'merge') this.merge(command)
    else this.cherryPick(command)
  }

  private commit({ id, message = '', tags, commitType = CommitType.NORMAL }: CommitCommand): void {
    const isRepeated = id !== undefined && this.commits.has(id)
    if (isRepeated) this.warnings.push(`Commit ID ${id} already exists`)
    const uniqueId = id && !isRepeated ? id : this.generateCommitId()
    this.addCommit({ id: uniqueId, label: id || uniqueId, message, type: commitType, tags })
  }

  private branch(newBranchName: string, laneOrder = 0): void {
    if (this.branches.has(newBranchName))
      throwGitGraphError(
        `Trying to create an existing branch. (Help: Either use a new name if you want create a new branch or try using "checkout ${newBranchName}")`,
      )
    this.branches.set(newBranchName, this.head?.id ?? null)
    this.orderByBranch.set(newBranchName, laneOrder)
    this.currentBranch = newBranchName
  }

  private checkout(name: string): void {
    if (!this.branches.has(name))
      throwGitGraphError(
        `Trying to checkout branch which is not yet created. (Help try using "branch ${name}")`,
      )
    this.currentBranch = name
    this.head = this.headCommitOf(name) ?? null
  }

  private merge({ name, id, tags, commitType }: Extract<GitCommand, { type: 'merge' }>): void {
    const { currentBranch } = this
    const [current, other] = [this.headCommitOf(currentBranch), this.headCommitOf(name)]
    const errorPrefix = 'Incorrect usage of "merge".'
    if (current && other && current.branch === name)
      throwGitGraphError(`Cannot merge branch '${name}' into itself.`)
    if (name === currentBranch) throwGitGraphError(`${errorPrefix} Cannot merge a branch to itself`)
    if (!current) throwGitGraphError(`${errorPrefix} Current branch (${currentBranch})has no commits`)
    if (!this.branches.has(name))
      throwGitGraphError(`${errorPrefix} Branch to be merged (${name}) does not exist`)
    if (!other) throwGitGraphError(`${errorPrefix} Branch to be merged (${name}) has no commits`)
    if (current === other) throwGitGraphError(`${errorPrefix} Both branches have same head`)
    if (id && this.commits.has(id))
      throwGitGraphError(`${errorPrefix} Commit with id:${id} already exists, use different custom id`)
    const newId = id || this.generateCommitId()
    this.addCommit(
      {
        id: newId,
        label: newId,
        message: `merged branch ${name} into ${currentBranch}`,
        type: CommitType.MERGE,
        tags,
        ...(commitType !== undefined && { customType: commitType }),
        customId: Boolean(id),
      },
      other,
    )
  }

  private cherryPick({ id, tags, parent }: Extract<GitCommand, { type: 'cherry-pick' }>): void {
    const { currentBranch } = this
    const source = id ? this.commitByLabel.get(id) : undefined
    if (!source)
      throwGitGraphError('Incorrect usage of "cherryPick". Source commit id should exist and provided')
    if (parent && !source.parents.some(parentId => this.commits.get(parentId)!.label === parent))
      throwGitGraphError(
        'Invalid operation: The specified parent commit is not an immediate parent of the cherry-picked commit.',
      )
    const isMerge = source.type === CommitType.MERGE
    if (isMerge && !parent)
      throwGitGraphError(
        'Incorrect usage of cherry-pick: If the source commit is a merge commit, an immediate parent commit must be specified.',
      )
    if (source.branch === currentBranch)
      throwGitGraphError('Incorrect usage of "cherryPick". Source commit is already on current branch')
    if (!this.headCommitOf(currentBranch))
      throwGitGraphError(`Incorrect usage of "cherry-pick". Current branch (${currentBranch})has no commits`)
    const defaultTag = `cherry-pick:${source.label}${isMerge ? `|parent:${parent}` : ''}`
    const newId = this.generateCommitId()
    this.addCommit(
      {
        id: newId,
        label: newId,
        message: `cherry-picked ${source.message} into ${currentBranch}`,
        type: CommitType.CHERRY_PICK,
        // An empty tag in the text only removes the default tag.
        tags: tags.length > 0 ? tags.filter(Boolean) : [defaultTag],
      },
      source,
    )
  }

  private headCommitOf(branch: string): GitCommit | undefined {
    const id = this.branches.get(branch)
    return typeof id === 'string' ? this.commits.get(id) : undefined
  }

  private addCommit(commit: Omit<GitCommit, 'seq' | 'parents' | 'branch'>, secondParent?: GitCommit): void {
    const { currentBranch: branch, head } = this
    const parents = [head, secondParent].flatMap(parent => (parent ? [parent.id] : []))
    this.head = { ...commit, seq: this.seq++, parents, branch }
    this.commits.set(commit.id, this.head)
    this.commitByLabel.set(commit.label, this.head)
    this.branches.set(branch, commit.id)
  }

  private generateCommitId(): string {
    for (let number = this.seq + 1; ; number = (number + ID_MULTIPLIER) | 0) {
      const hash = (Math.imul(number, ID_MULTIPLIER) >>> 0).toString(16).padStart(8, '0')
      const id = `${this.seq}-${hash.slice(0, 7)}`
      if (!this.commits.has(id)) return id
    }
  }
}

function throwGitGraphError(message: string): never {
  throw new KivaError(message, 'semantic', { type: 'gitGraph' })
}

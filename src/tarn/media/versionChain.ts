// Which pictures were made from which: those that a picture came from and those that came from it are its versions.
import type { MediaJob } from './jobs'

interface VersionNode {
  job: MediaJob
  parent: VersionNode | null
  children: VersionNode[] | null
  /** How many it came from. */
  ancestorCount: number
  /** Itself and all that came from it. */
  subtreeSize: number
}

function buildVersionTree(jobs: readonly MediaJob[]): ReadonlyMap<string, VersionNode> {
  const versions = new Map<string, VersionNode>()
  for (const job of jobs)
    versions.set(job.jobId, { job, parent: null, children: null, ancestorCount: 0, subtreeSize: 1 })
  versions.forEach((version, jobId) => {
    const { parentJobId } = version.job
    const parent = parentJobId && parentJobId !== jobId ? versions.get(parentJobId) : undefined
    if (!parent) return
    version.parent = parent
    if (parent.children) parent.children.push(version)
    else parent.children = [version]
  })
  return versions
}

/** From the first version to the last; empty for a job that isn't among them. */
export function buildVersionChain(jobs: readonly MediaJob[], jobId: string): MediaJob[] {
  const target = buildVersionTree(jobs).get(jobId)
  return target ? findChain(target).map(({ job }) => job) : []
}

function findChain(target: VersionNode): VersionNode[] {
  // What the computer tells may go round in a circle.
  const seen = new Set([target])
  const markSeen = (version: VersionNode) => !seen.has(version) && seen.add(version)
  const ancestors: VersionNode[] = []
  for (let next = target.parent; next && markSeen(next); next = next.parent) ancestors.push(next)
  const descendants = (target.children ?? []).filter(markSeen)
  for (const { children } of descendants) if (children) descendants.push(...children.filter(markSeen))
  return [...ancestors.reverse(), target, ...descendants.sort(byTime)]
}

function byTime({ job: one }: VersionNode, { job: other }: VersionNode): number {
  return Date.parse(one.createdAt) - Date.parse(other.createdAt) || one.jobId.localeCompare(other.jobId)
}

/** Tells the length of any job's chain, for a whole list at the price of a look at each of its jobs. */
export function createPictureVersionCounter(jobs: readonly MediaJob[]): (jobId: string) => number {
  const versions = buildVersionTree(jobs)
  const connected: VersionNode[] = []
  versions.forEach(version => {
    if (version.children && !version.parent) connected.push(version)
  })
  for (const { children, ancestorCount } of connected) {
    for (const child of children ?? []) {
      child.ancestorCount = ancestorCount + 1
      connected.push(child)
    }
  }
  for (let index = connected.length - 1; index >= 0; index--) {
    const version = connected[index]
    if (version?.parent) version.parent.subtreeSize += version.subtreeSize
  }
  return jobId => {
    const version = versions.get(jobId)
    if (!version) return 0
    // A circle has no first version from which it could have been reached.
    return version.parent && version.ancestorCount === 0
      ? findChain(version).length
      : version.ancestorCount + version.subtreeSize
  }
}

// Finds the versions of a picture: all pictures that it was made from, and all that were made from it. Jobs without a
// picture aren't versions, such as failed and running edits, and videos.
import { hasPicture, type MediaJob } from './mediaGenerationShapes'

interface VersionNode {
  job: MediaJob
  parent: VersionNode | null
  children: VersionNode[] | null
  ancestorCount: number
  /** Number of versions that were made from this one, directly or indirectly, including this version itself. */
  subtreeSize: number
}

function buildVersionTree(jobs: readonly MediaJob[]): ReadonlyMap<string, VersionNode> {
  const versions = new Map<string, VersionNode>()
  const otherJobs = new Map<string, MediaJob>()
  for (const job of jobs) {
    if (hasPicture(job))
      versions.set(job.jobId, { job, parent: null, children: null, ancestorCount: 0, subtreeSize: 1 })
    else otherJobs.set(job.jobId, job)
  }
  versions.forEach((version, jobId) => {
    let { parentJobId } = version.job
    // Continue with the parent of a job without a picture. The jobs may form a cycle, so limit the number of steps.
    for (let steps = otherJobs.size; steps > 0 && parentJobId && !versions.has(parentJobId); steps--)
      parentJobId = otherJobs.get(parentJobId)?.parentJobId ?? null
    const parent = parentJobId && parentJobId !== jobId ? versions.get(parentJobId) : undefined
    if (!parent) return
    version.parent = parent
    if (parent.children) parent.children.push(version)
    else parent.children = [version]
  })
  return versions
}

/** Returns the versions from the first to the last. Empty if the job isn't in the list or has no picture. */
export function buildVersionChain(jobs: readonly MediaJob[], jobId: string): MediaJob[] {
  const target = buildVersionTree(jobs).get(jobId)
  return target ? findChain(target).map(({ job }) => job) : []
}

function findChain(target: VersionNode): VersionNode[] {
  // The data from the computer may contain cycles.
  const visited = new Set([target])
  const markVisited = (version: VersionNode) => !visited.has(version) && visited.add(version)
  const ancestors: VersionNode[] = []
  for (let next = target.parent; next && markVisited(next); next = next.parent) ancestors.push(next)
  const descendants = (target.children ?? []).filter(markVisited)
  for (const { children } of descendants) if (children) descendants.push(...children.filter(markVisited))
  return [...ancestors.reverse(), target, ...descendants.sort(byTime)]
}

function byTime({ job: one }: VersionNode, { job: other }: VersionNode): number {
  return Date.parse(one.createdAt) - Date.parse(other.createdAt) || one.jobId.localeCompare(other.jobId)
}

/**
 * Returns a function that counts the versions of any job's picture. Counting them for a whole list takes linear time.
 */
export function createVersionCountLookup(jobs: readonly MediaJob[]): (jobId: string) => number {
  const versions = buildVersionTree(jobs)
  const parentsFirst: VersionNode[] = []
  versions.forEach(version => {
    if (version.children && !version.parent) parentsFirst.push(version)
  })
  for (const { children, ancestorCount } of parentsFirst) {
    for (const child of children ?? []) {
      child.ancestorCount = ancestorCount + 1
      parentsFirst.push(child)
    }
  }
  for (let index = parentsFirst.length - 1; index >= 0; index--) {
    const version = parentsFirst[index]
    if (version?.parent) version.parent.subtreeSize += version.subtreeSize
  }
  return jobId => {
    const version = versions.get(jobId)
    if (!version) return 0
    // A cycle has no first version, so the loops above didn't count its jobs. Count them here.
    return version.parent && version.ancestorCount === 0
      ? findChain(version).length
      : version.ancestorCount + version.subtreeSize
  }
}

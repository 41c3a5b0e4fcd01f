// Which pictures were made from which: those that a picture came from and those that came from it are its versions.
import type { MediaJob } from './jobs'

interface Version {
  job: MediaJob
  parent: Version | null
  children: Version[]
  /** How many it came from. */
  before: number
  /** Itself and all that came from it. */
  size: number
}

function versionsIn(jobs: readonly MediaJob[]): ReadonlyMap<string, Version> {
  const versions = new Map<string, Version>()
  for (const job of jobs) versions.set(job.jobId, { job, parent: null, children: [], before: 0, size: 1 })
  for (const version of versions.values()) {
    const { jobId, parentJobId } = version.job
    if (!parentJobId || parentJobId === jobId) continue
    version.parent = versions.get(parentJobId) ?? null
    version.parent?.children.push(version)
  }
  return versions
}

/** From the first version to the last; empty for a job that isn't among them. */
export function buildVersionChain(jobs: readonly MediaJob[], jobId: string): MediaJob[] {
  const target = versionsIn(jobs).get(jobId)
  return target ? chainOf(target).map(({ job }) => job) : []
}

function chainOf(target: Version): Version[] {
  // What the computer tells may go round in a circle.
  const seen = new Set([target])
  const unseen = (version: Version) => !seen.has(version) && seen.add(version)
  const ancestors: Version[] = []
  for (let next = target.parent; next && unseen(next); next = next.parent) ancestors.push(next)
  const descendants = target.children.filter(unseen)
  for (const version of descendants) descendants.push(...version.children.filter(unseen))
  return [...ancestors.reverse(), target, ...descendants.sort(byTime)]
}

function byTime({ job: one }: Version, { job: other }: Version): number {
  return Date.parse(one.createdAt) - Date.parse(other.createdAt) || one.jobId.localeCompare(other.jobId)
}

/** The length of each job's chain, for a whole list at the price of a look at each of its jobs. */
export function countVersions(jobs: readonly MediaJob[]): ReadonlyMap<string, number> {
  const versions = versionsIn(jobs)
  const fromFirst: Version[] = []
  for (const version of versions.values()) if (!version.parent) fromFirst.push(version)
  for (const version of fromFirst) {
    for (const child of version.children) {
      child.before = version.before + 1
      fromFirst.push(child)
    }
  }
  for (let place = fromFirst.length - 1; place >= 0; place--) {
    const version = fromFirst[place]
    if (version?.parent) version.parent.size += version.size
  }
  const counts = new Map<string, number>()
  for (const { job, before, size } of fromFirst) counts.set(job.jobId, before + size)
  // A circle has no first version.
  if (counts.size < versions.size) {
    for (const [jobId, version] of versions)
      if (!counts.has(jobId)) counts.set(jobId, chainOf(version).length)
  }
  return counts
}

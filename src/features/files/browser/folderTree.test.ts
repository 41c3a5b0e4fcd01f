/*
 * Tests FolderTree against a small folder structure in memory, whose reads wait until the test
 * releases them. This makes the states in between visible: a test starts a refresh or toggle
 * without awaiting it, checks the rows, then calls finishReads and checks again. Tests change the
 * disk between these steps to simulate new, missing or restored folders. The list of requested
 * paths shows what was loaded, in which order and how often.
 */
import { beforeEach, expect, test } from 'vitest'
import type { FolderEntry } from '@/tarn/methods/fileMethods'
import { FolderTree } from './folderTree'

const folder = (name: string): FolderEntry => ({ name, isDir: true })
const file = (name: string): FolderEntry => ({ name, isDir: false })

/**
 * Maps folder paths to entries. Removing a path makes reading that folder fail with "no" and the
 * path.
 */
let disk: Record<string, FolderEntry[]>
let requestedPaths: string[]
/** Each function completes a pending read, so that the test decides when the computer responds. */
let pendingReads: (() => void)[]
let tree: FolderTree

beforeEach(() => {
  disk = { '': [folder('src'), file('a.md')], src: [folder('lib'), file('b.ts')], 'src/lib': [file('c.ts')] }
  requestedPaths = []
  pendingReads = []
  tree = new FolderTree(async path => {
    // Recorded before the wait, so that requests count as soon as they start.
    requestedPaths.push(path)
    await new Promise<void>(resolve => pendingReads.push(resolve))
    // Looked up only after the read is released. A change to the disk therefore also affects reads
    // that were already requested.
    const entries = disk[path]
    if (!entries) throw new Error(`no ${path}`)
    return entries
  })
  // The tree loads ahead only while it has a listener. Without this one, closed folders would
  // never be requested.
  tree.subscribe(() => {})
})

/**
 * Completed reads can start new ones for folders that have just become visible, so this repeats
 * until none are left. The timeout lets the promise callbacks of the tree run before the next
 * check.
 */
async function finishReads() {
  while (pendingReads.length > 0) {
    for (const resolve of pendingReads.splice(0)) resolve()
    await new Promise(resolve => setTimeout(resolve))
  }
}

const visibleRows = () => tree.snapshot().rows.map(({ path, depth }) => `${' '.repeat(depth)}${path}`)

test('folders are loaded one level ahead, so that they open at once', async () => {
  void tree.refresh()
  await finishReads()
  expect(requestedPaths).toEqual(['', 'src'])
  void tree.toggle('src')
  expect(visibleRows()).toEqual(['src', ' src/lib', ' src/b.ts', 'a.md'])
  await finishReads()
  // Opening "src" requests it a second time to update the cached copy, and its newly visible
  // subfolder "src/lib" is loaded ahead.
  expect(requestedPaths).toEqual(['', 'src', 'src', 'src/lib'])
})

test('opening a folder that was loaded ahead also loads its new files, and folders that failed to load are tried again', async () => {
  const { src } = disk
  delete disk.src
  void tree.refresh()
  await finishReads()
  disk.src = src as FolderEntry[]
  void tree.refresh()
  await finishReads()
  // The open folder first shows the two cached entries. The new content replaces them once the
  // read completes.
  disk.src = [file('plan.md')]
  void tree.toggle('src')
  expect(visibleRows()).toEqual(['src', ' src/lib', ' src/b.ts', 'a.md'])
  await finishReads()
  expect(visibleRows()).toEqual(['src', ' src/plan.md', 'a.md'])

  void tree.toggle('src')
  delete disk.src
  disk[''] = [folder('src'), folder('new')]
  void tree.refresh()
  await finishReads()
  disk.new = [file('b.md')]
  void tree.toggle('new')
  await finishReads()
  expect(visibleRows()).toEqual(['src', 'new', ' new/b.md'])
})

test('a folder that is still loading is requested only once, however often it is pressed', async () => {
  void tree.refresh()
  // Releases only the top folder. Its rows appear, and the read of "src" that was started ahead
  // remains pending while the folder is pressed twice.
  pendingReads.shift()?.()
  await new Promise(resolve => setTimeout(resolve))
  void tree.toggle('src')
  void tree.toggle('src')
  expect(tree.snapshot().rows[0]).toMatchObject({ loading: true, expanded: false })
  await finishReads()
  expect(tree.snapshot().rows[0]).toMatchObject({ loading: false, expanded: true })
  expect(requestedPaths.filter(path => path === 'src')).toHaveLength(1)
})

test('loaded folders stay visible if loading them again fails, and an error is shown until loading succeeds', async () => {
  const { src } = disk
  delete disk.src
  void tree.refresh()
  await finishReads()
  void tree.toggle('src')
  // The failure was cached when the folder was loaded ahead, so it shows as soon as the folder
  // opens.
  expect(tree.snapshot().rows[0]).toMatchObject({ expanded: true, error: 'no src' })
  disk.src = src as FolderEntry[]
  void tree.refresh()
  await finishReads()
  expect(visibleRows()).toHaveLength(4)
  disk = {}
  void tree.refresh()
  await finishReads()
  expect(visibleRows()).toHaveLength(4)
  expect(tree.snapshot().error).toBeUndefined()
})

test('at most four folders are loaded ahead at the same time, and an unchanged tree keeps its identity', async () => {
  disk = { '': Array.from({ length: 40 }, (_, index) => folder(`f${index}`)) }
  void tree.refresh()
  pendingReads.shift()?.()
  await new Promise(resolve => setTimeout(resolve))
  // One request for the top folder plus four ahead.
  expect(requestedPaths).toHaveLength(5)
  const before = tree.snapshot()
  await finishReads()
  expect(requestedPaths).toHaveLength(41)
  expect(tree.snapshot()).toBe(before)
})

test("loading a thousand folders ahead doesn't check all rows again for each folder", async () => {
  let isDirReads = 0
  const countingFolder = (name: string): FolderEntry => ({
    name,
    get isDir() {
      isDirReads++
      return true
    },
  })
  disk = { '': Array.from({ length: 1000 }, (_, index) => countingFolder(`f${index}`)) }
  void tree.refresh()
  await finishReads()
  expect(requestedPaths).toHaveLength(1001)
  // One pass over the rows reads isDir three times per entry, about 3,000 in total. A pass after
  // each of the thousand loads would need about 3,000,000.
  expect(isDirReads).toBeLessThan(20_000)
})

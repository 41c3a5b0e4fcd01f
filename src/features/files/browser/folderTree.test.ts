import { beforeEach, expect, test } from 'vitest'
import type { FolderEntry } from '@/tarn/methods/files'
import { FolderTree } from './folderTree'

const folder = (name: string): FolderEntry => ({ name, isDir: true })
const file = (name: string): FolderEntry => ({ name, isDir: false })

let disk: Record<string, FolderEntry[]>
let requestedPaths: string[]
/** Answers come when the test lets them. */
let pendingReads: (() => void)[]
let tree: FolderTree

beforeEach(() => {
  disk = { '': [folder('src'), file('a.md')], src: [folder('lib'), file('b.ts')], 'src/lib': [file('c.ts')] }
  requestedPaths = []
  pendingReads = []
  tree = new FolderTree(async path => {
    requestedPaths.push(path)
    await new Promise<void>(resolve => pendingReads.push(resolve))
    const entries = disk[path]
    if (!entries) throw new Error(`no ${path}`)
    return entries
  })
  tree.subscribe(() => {})
})

async function finishReads() {
  while (pendingReads.length > 0) {
    for (const resolve of pendingReads.splice(0)) resolve()
    await new Promise(resolve => setTimeout(resolve))
  }
}

const visibleRows = () => tree.snapshot().rows.map(({ path, depth }) => `${' '.repeat(depth)}${path}`)

test('folders are read one level ahead, and then open at once', async () => {
  void tree.refresh()
  await finishReads()
  expect(requestedPaths).toEqual(['', 'src'])
  void tree.toggle('src')
  expect(visibleRows()).toEqual(['src', ' src/lib', ' src/b.ts', 'a.md'])
  await finishReads()
  expect(requestedPaths).toEqual(['', 'src', 'src', 'src/lib'])
})

test('a folder that was read ahead shows what came into it since, and one that could not be read is tried again', async () => {
  const { src } = disk
  delete disk.src
  void tree.refresh()
  await finishReads()
  disk.src = src as FolderEntry[]
  void tree.refresh()
  await finishReads()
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

test('a folder that is on its way is asked for once, however often it is pressed', async () => {
  void tree.refresh()
  pendingReads.shift()?.()
  await new Promise(resolve => setTimeout(resolve))
  void tree.toggle('src')
  void tree.toggle('src')
  expect(tree.snapshot().rows[0]).toMatchObject({ loading: true, expanded: false })
  await finishReads()
  expect(tree.snapshot().rows[0]).toMatchObject({ loading: false, expanded: true })
  expect(requestedPaths.filter(path => path === 'src')).toHaveLength(1)
})

test('what was read stays when it can not be read again, and a failure is shown until it is mended', async () => {
  const { src } = disk
  delete disk.src
  void tree.refresh()
  await finishReads()
  void tree.toggle('src')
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

test('never more than four folders are read ahead, and rows that stayed the same are the same', async () => {
  disk = { '': Array.from({ length: 40 }, (_, index) => folder(`f${index}`)) }
  void tree.refresh()
  pendingReads.shift()?.()
  await new Promise(resolve => setTimeout(resolve))
  expect(requestedPaths).toHaveLength(5)
  const before = tree.snapshot()
  await finishReads()
  expect(requestedPaths).toHaveLength(41)
  expect(tree.snapshot()).toBe(before)
})

test('reading a thousand folders ahead looks at their rows once, not for each of them', async () => {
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
  expect(isDirReads).toBeLessThan(20_000)
})

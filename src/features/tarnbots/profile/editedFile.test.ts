/*
 * Drives EditedFile against an in-memory computer that holds one file and refuses a save built on
 * an old hash. The files opened from one computerWith call share its version and its kept value,
 * so a test can leave one and open the next, or edit two side by side. The tests go through
 * repeated saves, saves that fail while the computer is away, and edits that collide.
 */
import { expect, test } from 'vitest'
import type { TextVersion } from '@/features/sessions/keptForms'
import type { Command } from '@/tarn/methods/vocabulary'
import { EditedFile } from './editedFile'

interface Sent {
  name: string
  text?: string
  expectedHash?: string
}

function computerWith(text: string) {
  const sent: Sent[] = []
  let version = { text, hash: '1' }
  const computer = { isAway: false, sent }
  let unsaved: TextVersion | null = null
  // Lives outside the EditedFile objects, so a text kept by one is read by the next that open()
  // makes.
  const kept = {
    read: () => unsaved,
    write(version: TextVersion | null) {
      unsaved = version
    },
  }
  const command = (async (name: string, params: Sent) => {
    if (computer.isAway) throw new Error('away')
    if (name === 'tarnbot.file') return version
    // A save passes only with the current hash and then raises it by one, so a second save from
    // the same starting version is refused.
    if (params.expectedHash !== version.hash) throw new Error('changed meanwhile')
    sent.push({ name, text: params.text, expectedHash: params.expectedHash })
    version = { text: params.text ?? '', hash: String(Number(version.hash) + 1) }
    return { hash: version.hash }
  }) as unknown as Command
  return { computer, open: () => new EditedFile(command, kept, { tarnbotId: 'ada', file: 'soul' }) }
}

test('saving and then leaving sends a text once, and each version builds on the one before', async () => {
  const { computer, open } = computerWith('be kind')
  const file = open()
  await file.load()
  await file.saveLast()
  expect(computer.sent).toEqual([])
  file.text = 'be brief'
  // Both calls queue up in EditedFile: the first sends 'be brief', the second then finds it
  // already saved and sends nothing.
  await Promise.all([file.save(), file.saveLast()])
  file.text = 'be quick'
  await file.saveLast()
  expect(computer.sent.map(({ text, expectedHash }) => [text, expectedHash])).toEqual([
    ['be brief', '1'],
    ['be quick', '2'],
  ])
})

test('a text that could not be saved on leaving is there again, and is offered where the file has changed', async () => {
  const { computer, open } = computerWith('be kind')
  const leaveOffline = async (text: string) => {
    const file = open()
    await file.load()
    file.type(text)
    computer.isAway = true
    await expect(file.saveLast()).rejects.toThrow('away')
    computer.isAway = false
  }
  await leaveOffline('be brief')
  const again = open()
  expect(await again.load()).toBe('be brief')
  expect(again.isDirty()).toBe(true)

  await leaveOffline('be slow')
  const elsewhere = open()
  await elsewhere.load()
  elsewhere.text = 'be bold'
  // The kept 'be slow' was based on hash 1 and the file now has hash 2, so the next load returns
  // the file's text.
  await elsewhere.save()
  expect(await open().load()).toBe('be bold')

  // Changed at the computer while this text was being written: neither of the two is lost.
  const [mine, theirs] = [open(), open()]
  await Promise.all([mine.load(), theirs.load()])
  mine.text = 'mine'
  theirs.text = 'theirs'
  computer.isAway = true
  await expect(mine.saveLast()).rejects.toThrow('away')
  computer.isAway = false
  await theirs.save()
  const last = open()
  expect([await last.load(), last.overtaken]).toEqual(['theirs', 'mine'])
})

test('a text that changed at the computer meanwhile is not written over: the user decides', async () => {
  const { open } = computerWith('be kind')
  const [here, there] = [open(), open()]
  await Promise.all([here.load(), there.load()])
  there.text = 'be quick'
  await there.save()
  here.text = 'be brief'
  await expect(here.save()).rejects.toThrow('changed meanwhile')
  // The awaited call must come first in the array, because it swaps the texts that the next two
  // elements read. It also takes over hash 2, which lets the save below pass.
  expect([await here.wasOvertaken(), here.text, here.overtaken]).toEqual([true, 'be quick', 'be brief'])
  here.text = 'be brief'
  await here.save()
  expect(await open().load()).toBe('be brief')
})

/*
 * Plays a MemoryDocument against a fake computer that counts revisions. Text that is typed carries
 * the revision it was made from, and a write is taken only if it names the computer's current
 * revision. The tests change the computer's document, failure or speed between the steps, then
 * compare the text that is known with the user's own. The unsaved text outlives a single
 * MemoryDocument, so reopening can be tested too.
 */
import { expect, test } from 'vitest'
import type { TextVersion } from '@/features/sessions/keptForms'
import { TarnRpcError, unreachable } from '@/tarn/link/failures'
import { isOvertaken, MemoryDocument } from './memoryDocument'

const conflict = new TarnRpcError('The document was changed meanwhile.')

/** A computer with one document, which is as strict about its revisions as a real one. */
function computerWith(content: string) {
  const computer = {
    document: { content, revision: 1 },
    failure: null as Error | null,
    written: 0,
    /** What is read meanwhile arrives after it. */
    slow: null as Promise<unknown> | null,
  }
  let kept: TextVersion | null = null
  const unsaved = {
    read: () => kept,
    write(version: TextVersion | null) {
      kept = version
    },
  }
  // Looks at the failure on each call, so a test can cut the computer off and bring it back
  // between two steps.
  const answer = async <Reply>(reply: () => Reply) => {
    if (computer.failure) throw computer.failure
    return reply()
  }
  // Each call makes a new MemoryDocument over the same kept text, as leaving the document and
  // coming back would.
  const open = () =>
    new MemoryDocument({
      async read() {
        // The document is taken before the wait, so a slow read delivers the state from when it
        // was asked for.
        const document = await answer(() => computer.document)
        await computer.slow
        return document
      },
      write: ({ content, revision }) =>
        answer(() => {
          if (revision !== computer.document.revision) throw conflict
          computer.written++
          computer.document = { content, revision: revision + 1 }
          return { revision: revision + 1 }
        }),
      unsaved,
    })
  return { computer, open }
}

test('what is typed stays while the document is read again, when it is left, and while the computer is away', async () => {
  const { computer, open } = computerWith('first')
  const document = open()
  // Nothing is known yet, so there is no revision to start from and this text is not held.
  document.type('too early')
  await document.read()
  document.type('mine')
  await document.read()
  computer.failure = unreachable()
  await expect(document.save()).rejects.toThrow()
  expect(document.snapshot().own?.content).toBe('mine')

  const again = open()
  await again.read()
  expect(again.snapshot()).toMatchObject({ known: null, failure: computer.failure })
  computer.failure = null
  await again.read()
  expect(again.snapshot()).toMatchObject({ own: { content: 'mine' }, failure: null })
  // The kept text still carries revision 1, which is also the computer's, so nobody else's text
  // came between.
  expect(isOvertaken(again.snapshot())).toBe(false)
  await again.save()
  expect(computer.document.content).toBe('mine')
  expect(open().snapshot().own).toBe(null)
})

test('a text that was overtaken at the computer is refused, and then one of the two is chosen', async () => {
  const { computer, open } = computerWith('first')
  const document = open()
  await document.read()
  document.type('mine')
  computer.document = { content: 'theirs', revision: 2 }
  await expect(document.save()).rejects.toBe(conflict)
  expect(isOvertaken(document.snapshot())).toBe(true)
  expect(document.snapshot()).toMatchObject({ known: { content: 'theirs' }, own: { content: 'mine' } })
  // The refused save has read revision 2. This one sends that revision with the user's text, so it
  // is taken and becomes revision 3.
  await document.save()
  expect(computer.document).toEqual({ content: 'mine', revision: 3 })

  document.type('mine again')
  computer.document = { content: 'theirs again', revision: 4 }
  await document.read()
  document.forgetOwn()
  expect(document.snapshot()).toMatchObject({ known: { content: 'theirs again' }, own: null })
})

test('a writing whose answer was lost is found done at the next try', async () => {
  const { computer, open } = computerWith('first')
  const document = open()
  await document.read()
  document.type('mine')
  // The computer already has the text, but the document still knows revision 1. The save is
  // refused, reads the same text back, and lets go of its own without an error.
  computer.document = { content: 'mine', revision: 2 }
  await document.save()
  expect(document.snapshot()).toMatchObject({ known: { revision: 2 }, own: null, isSaving: false })
  expect(computer.written).toBe(0)
})

test('what is typed while a save runs is not saved yet, and an answer from before the save comes too late', async () => {
  const { computer, open } = computerWith('first')
  const document = open()
  await document.read()
  document.type('mine')
  let saved = () => {}
  computer.slow = new Promise<void>(resolve => {
    saved = resolve
  })
  // Asked for before the save but answered after it, this read would bring back 'first' if the
  // count of writings had not changed meanwhile.
  const old = document.read()
  const saving = document.save()
  document.type('mine, and more')
  await saving
  saved()
  await old
  // The later text moves on to revision 2, the one just written, so the next save is not refused.
  expect(document.snapshot()).toMatchObject({
    known: { content: 'mine', revision: 2 },
    own: { content: 'mine, and more', revision: 2 },
  })
  await document.save()
  expect(computer.document.content).toBe('mine, and more')
})

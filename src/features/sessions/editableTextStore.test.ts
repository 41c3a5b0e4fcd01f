/*
 * Checks that typed text is neither lost nor written over someone else's version, whatever happens
 * to requests. `computerWith` imitates a computer that accepts a write only with the hash of its
 * current document and then raises the hash by one. Tests change its fields to make requests fail,
 * lose a response or take longer. Every store from the same `open` shares that computer and one
 * draft, so opening another store stands for reopening the document.
 */
import { expect, test } from 'vitest'
import { TarnRpcError, timeoutError, unreachableError } from '@/tarn/link/requestErrors'
import { ListenerSet } from '@/tarn/listeners'
import { EditableTextStore, hasConflict } from './editableTextStore'
import type { VersionedText } from './formDrafts'

const conflict = new TarnRpcError('The document was changed in the meantime.')

/** A computer with one document. Like a real one, it refuses to replace any revision but the latest. */
function computerWith(text: string) {
  const computer = {
    document: { text, hash: '1' },
    failure: null as Error | null,
    /** The computer saves the text, but its response doesn't arrive. */
    responseIsLost: false,
    written: 0,
    /** Delays the response to a read that has already taken the document. */
    slow: null as Promise<unknown> | null,
    /** Delays writes. */
    busy: null as Promise<unknown> | null,
  }
  let storedDraft: VersionedText | null = null
  const listeners = new ListenerSet()
  // Tells all subscribed stores about each write, also one made by another store.
  const draft = {
    subscribe: (listener: () => void) => listeners.add(listener),
    read: () => storedDraft,
    write(version: VersionedText | null) {
      storedDraft = version
      listeners.notify()
    },
  }
  const answer = async <Reply>(reply: () => Reply) => {
    // Thrown before the document is read or replaced, so a failed request changes nothing on the
    // computer.
    if (computer.failure) throw computer.failure
    return reply()
  }
  const open = () =>
    new EditableTextStore({
      async read() {
        const document = await answer(() => computer.document)
        await computer.slow
        return document
      },
      async write({ text, hash }) {
        await computer.busy
        return answer(() => {
          // The hash is compared after the delay, so a write that was held back is checked against
          // the document as it is by then.
          if (hash !== computer.document.hash) throw conflict
          computer.written++
          computer.document = { text, hash: String(Number(hash) + 1) }
          // The document has already been replaced at this point. The store sees an error although
          // its text was saved.
          if (computer.responseIsLost) throw timeoutError()
          return computer.document.hash
        })
      },
      draft,
    })
  return { computer, open }
}

test('typed text survives reloading, closing the document, and an offline computer', async () => {
  const { computer, open } = computerWith('first')
  const document = open()
  document.setText('too early')
  await document.read()
  document.setText('mine')
  await document.read()
  computer.failure = unreachableError()
  await expect(document.save()).rejects.toThrow()
  expect(document.snapshot().userVersion?.text).toBe('mine')

  const again = open()
  await again.read()
  // A failed read doesn't reject, unlike a failed save. It is reported as `failure` in the
  // snapshot.
  expect(again.snapshot()).toMatchObject({ savedVersion: null, failure: computer.failure })
  computer.failure = null
  await again.read()
  expect(again.snapshot()).toMatchObject({ userVersion: { text: 'mine' }, failure: null })
  // The failed save left the document at hash '1', which the draft is based on, so the text can be
  // saved without asking.
  expect(hasConflict(again.snapshot())).toBe(false)
  await again.save()
  expect(computer.document.text).toBe('mine')
  // This store hasn't read anything from the computer, so null shows that the save also cleared
  // the stored draft.
  expect(open().snapshot().userVersion).toBe(null)
})

test('saving over a newer version is refused, and the user then chooses one of the two', async () => {
  const { computer, open } = computerWith('first')
  const document = open()
  await document.read()
  document.setText('mine')
  computer.document = { text: 'theirs', hash: '2' }
  await expect(document.save()).rejects.toBe(conflict)
  expect(hasConflict(document.snapshot())).toBe(true)
  // The test doesn't read again itself: the refused save has already fetched the newer version for
  // the user to compare.
  expect(document.snapshot()).toMatchObject({
    savedVersion: { text: 'theirs' },
    userVersion: { text: 'mine' },
  })
  document.resolveConflict(true)
  expect(hasConflict(document.snapshot())).toBe(false)
  await document.save()
  // The hash went from '2' to '3', so keeping the own text had based it on the version it
  // replaces. With the old hash '1' it would have been refused again.
  expect(computer.document).toEqual({ text: 'mine', hash: '3' })

  document.setText('mine again')
  computer.document = { text: 'theirs again', hash: '4' }
  await document.read()
  document.resolveConflict(false)
  expect(document.snapshot()).toMatchObject({ savedVersion: { text: 'theirs again' }, userVersion: null })
})

test('saving again before the first save is refused does not overwrite the newer version', async () => {
  const { computer, open } = computerWith('first')
  const document = open()
  await document.read()
  document.setText('mine')
  computer.document = { text: 'theirs', hash: '2' }
  // Both saves must fail. If the second one used hash '2', which becomes known when the first is
  // refused, it would be accepted and 'theirs' would be lost without a question.
  const saves = [document.save(), document.save()]
  expect(await Promise.allSettled(saves)).toMatchObject([{ reason: conflict }, { reason: conflict }])
  expect(computer.document.text).toBe('theirs')
  expect(hasConflict(document.snapshot())).toBe(true)
})

test('saving again after a lost response finds that the text is already saved', async () => {
  const { computer, open } = computerWith('first')
  const document = open()
  await document.read()
  document.setText('mine')
  // The state after a save whose response was lost: the computer has the text under a hash that
  // the store doesn't know.
  computer.document = { text: 'mine', hash: '2' }
  await document.save()
  expect(document.snapshot()).toMatchObject({
    savedVersion: { hash: '2' },
    userVersion: null,
    isSaving: false,
  })
  // Counts only accepted writes. The store has adopted hash '2' without replacing the document by
  // the same text.
  expect(computer.written).toBe(0)
})

test('a change that is undone after a save without a response stays undone', async () => {
  const { computer, open } = computerWith('Ask before you sell.')
  const document = open()
  await document.read()
  document.setText('Sell.')
  computer.responseIsLost = true
  await expect(document.save()).rejects.toThrow()
  computer.responseIsLost = false
  // This equals the text that was read at the start, but the computer now holds 'Sell.' If the
  // store took it for unchanged, 'Sell.' would stay there.
  document.setText('Ask before you sell.')
  await document.save()
  expect(computer.document.text).toBe('Ask before you sell.')
  expect(document.snapshot().userVersion).toBe(null)
})

test.each([false, true])(
  'text that the user adds after a save without a response is no conflict (read again before the next save: %s)',
  async isReadAgain => {
    const { computer, open } = computerWith('first')
    const document = open()
    await document.read()
    document.setText('mine')
    computer.responseIsLost = true
    await expect(document.save()).rejects.toThrow()
    computer.responseIsLost = false
    document.setText('mine, and more')
    if (isReadAgain) await document.read()
    // The computer holds 'mine' under hash '2', while the edit began at hash '1'. The store has to
    // recognise 'mine' as the text it sent itself.
    expect(hasConflict(document.snapshot())).toBe(false)
    await document.save()
    expect(computer.document.text).toBe('mine, and more')
    expect(document.snapshot().userVersion).toBe(null)

    // The same text is a conflict if someone else writes it later.
    document.setText('mine again')
    // The save above succeeded, so the store must no longer accept 'mine' as its own unanswered
    // text.
    computer.document = { text: 'mine', hash: '9' }
    await expect(document.save()).rejects.toBe(conflict)
    expect(hasConflict(document.snapshot())).toBe(true)
  },
)

test('text typed during a save is not saved yet, and a read that started before the save is ignored', async () => {
  const { computer, open } = computerWith('first')
  const document = open()
  await document.read()
  document.setText('mine')
  let saved = () => {}
  computer.slow = new Promise<void>(resolve => {
    saved = resolve
  })
  // The response to this read is held back until `saved()` is called, after the save has finished.
  const old = document.read()
  const saving = document.save()
  document.setText('mine, and more')
  await saving
  saved()
  await old
  // The late response must not bring back 'first'. The newer text is now based on hash '2', so
  // that the next save is accepted.
  expect(document.snapshot()).toMatchObject({
    savedVersion: { text: 'mine', hash: '2' },
    userVersion: { text: 'mine, and more', hash: '2' },
  })
  await document.save()
  expect(computer.document.text).toBe('mine, and more')
})

test('a change that is undone while it is being saved stays undone after the save', async () => {
  const { computer, open } = computerWith('Ask before you sell.')
  const document = open()
  await document.read()
  document.setText('Sell.')
  const saving = document.save()
  document.setText('Ask before you sell.')
  await saving
  // The computer has saved 'Sell.' by now, so the original text has become an edit that still
  // needs saving.
  expect(document.snapshot().userVersion?.text).toBe('Ask before you sell.')
  await document.save()
  expect(computer.document.text).toBe('Ask before you sell.')
  expect(document.snapshot().userVersion).toBe(null)

  document.setText('Sell.')
  computer.failure = unreachableError()
  const failing = document.save()
  document.setText('Ask before you sell.')
  await expect(failing).rejects.toThrow()
  // Here the computer never received 'Sell.', so the original text is what it still has, and no
  // edit remains.
  expect(document.snapshot().userVersion).toBe(null)
})

test.each([false, true])(
  'a document that is opened again during a save keeps what is typed there (reloaded: %s)',
  async isReadAgain => {
    const { computer, open } = computerWith('Be kind.')
    const first = open()
    const close = first.subscribe(() => {})
    await first.read()
    first.setText('Be kind. Be brief.')
    const answer = Promise.withResolvers<void>()
    computer.busy = answer.promise
    const saving = first.save()
    // The first store loses its subscriber while its write is still waiting, but the write goes
    // on.
    close()

    const second = open()
    second.subscribe(() => {})
    await second.read()
    second.setText('Be kind. Be brief. Be there.')
    // The first store's write is now accepted and creates hash '2', while the second store has
    // read hash '1'. Its longer text must neither be cleared with the finished save nor be seen as
    // a conflict.
    answer.resolve()
    await saving
    if (isReadAgain) await second.read()
    expect(second.snapshot().userVersion?.text).toBe('Be kind. Be brief. Be there.')
    // Lets any work that the finished save has set off complete before looking for a conflict.
    await new Promise(setImmediate)
    expect(hasConflict(second.snapshot())).toBe(false)
    await second.save()
    expect(computer.document.text).toBe('Be kind. Be brief. Be there.')
    expect(open().snapshot().userVersion).toBe(null)
  },
)

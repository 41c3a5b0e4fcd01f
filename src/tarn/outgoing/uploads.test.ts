import { beforeEach, expect, test } from 'vitest'
import { dropped } from '../link/failures'
import type { Command } from '../methods/vocabulary'
import { bindPairingScope } from '../pairing/pairingScope'
import { ManualClock, settle } from '../testing/manualClock'
import { file, OutgoingPhone, uploadedAs } from '../testing/outgoingPhone'
import { composerUploads } from './composerUploads'
import { STANDSTILL_MS, UploadCancelled, Uploads, type UploadWay, uploadSummary } from './uploads'

let clock: ManualClock
let uploads: Uploads
/** The transfers that were begun, in order. */
let begun: {
  id: string
  progress: (share: number) => void
  end: (failure?: Error) => void
  signal: AbortSignal
}[]
let cancelled: string[]

const way: UploadWay = {
  conversationId: 'chat',
  upload: ({ id, name }, progress, signal) =>
    new Promise((resolve, reject) => {
      const end = (failure?: Error) => (failure ? reject(failure) : resolve(uploadedAs(id, name)))
      signal.addEventListener('abort', () => reject(new Error('aborted')))
      begun.push({ id, progress, end, signal })
    }),
  cancel: async ({ id }) => void cancelled.push(id),
}

beforeEach(() => {
  clock = new ManualClock()
  uploads = new Uploads(clock)
  begun = []
  cancelled = []
})

test('one file travels at a time and only once, however many wait for it', async () => {
  const all = uploads.ensureUploaded(
    [file('a'), file('b'), file('c', { uploaded: uploadedAs('c', 'c') })],
    way,
  )
  const again = uploads.startUpload(file('a'), way)
  await settle()
  expect(begun.map(({ id }) => id)).toEqual(['a'])
  begun[0]?.end()
  await settle()
  begun[1]?.end()
  expect((await all).map(({ uploaded }) => uploaded?.id)).toEqual(['on desk: a', 'on desk: b', 'on desk: c'])
  expect(await again).toMatchObject({ id: 'on desk: a' })
  expect(begun).toHaveLength(2)
})

test('a large file holds up those of its own chat alone', async () => {
  uploads.ensureUploaded([file('film'), file('a')], way)
  uploads.startUpload(file('b'), { ...way, conversationId: 'another' })
  await settle()
  expect(begun.map(({ id }) => id)).toEqual(['film', 'b'])
})

test('a cancelled upload ends all who wait for it, and what arrives nevertheless is dropped again', async () => {
  const stubborn: UploadWay = {
    ...way,
    upload: async ({ id, name }) => clock.after(5, () => {}) && uploadedAs(id, name),
  }
  const waiting = uploads.startUpload(file('a'), stubborn)
  await Promise.resolve()
  uploads.cancelUpload('a')
  await expect(waiting).rejects.toThrow(UploadCancelled)
  const running = uploads.startUpload(file('b'), way)
  await settle()
  uploads.cancelUpload('b')
  await expect(running).rejects.toThrow(UploadCancelled)
  expect([begun[0]?.signal.aborted, uploads.uploadStateOf('b')]).toEqual([true, undefined])

  const done = uploads.startUpload(file('c'), way)
  await settle()
  begun[1]?.end()
  await done
  uploads.cancelUpload('c')
  expect(cancelled).toContain('on desk: c')
})

test('a failure shows, and the next start tries again', async () => {
  const first = uploads.startUpload(file('a'), way)
  await settle()
  begun[0]?.end(new Error('No room.'))
  await expect(first).rejects.toThrow('No room.')
  expect(uploads.uploadStateOf('a')).toEqual({ status: 'failed', error: 'No room.' })
  uploads.startUpload(file('a'), way)
  await settle()
  begun[1]?.progress(1.4)
  expect(uploads.uploadStateOf('a')).toEqual({ status: 'uploading', progress: 1 })
})

test('an upload that no longer moves ends like a lost link', async () => {
  const upload = uploads.startUpload(file('a'), way)
  const outcome = expect(upload).rejects.toThrow(dropped().message)
  await clock.advance(STANDSTILL_MS - 1)
  begun[0]?.progress(0.5)
  await clock.advance(STANDSTILL_MS - 1)
  expect(uploads.uploadStateOf('a')?.status).toBe('uploading')
  await clock.advance(1)
  await outcome
  expect(clock.waiting).toBe(0)
})

test('a file whose turn comes after the phone moved to another computer does not go there', async () => {
  const phone = new OutgoingPhone()
  const asked: string[] = []
  const command = (async (_: string, { attachment }: { attachment: { name: string } }) => {
    asked.push(attachment.name)
    bindPairingScope('another computer')
    return uploadedAs('a', 'a')
  }) as unknown as Command
  const ownWay = composerUploads(command, 'chat', phone.outgoing)
  const [first, second] = [file('a', { data: 'YQ==' }), file('b', { data: 'Yg==' })]
  await expect(uploads.ensureUploaded([first, second], ownWay)).rejects.toThrow(dropped().message)
  expect(asked).toEqual(['a.txt'])
})

test('several uploads add up', () => {
  const at = (progress: number) => ({ status: 'uploading', progress }) as const
  expect(uploadSummary([at(0.2), undefined, at(0.6), { status: 'failed', error: '' }])).toEqual({
    uploading: 2,
    failed: 1,
    progress: 0.4,
  })
  expect(uploadSummary([]).progress).toBe(1)
})

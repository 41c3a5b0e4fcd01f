/*
 * Runs `AttachmentUploads` against a fake uploader whose transfers end only when a test says so.
 * Each started transfer lands in `transfers`, and a test uses that entry to report progress,
 * finish or fail it, while `cancelled` collects the ids of files that were to be deleted.
 * `beforeEach` replaces the clock, the uploads and both lists, so indexes into `transfers` start
 * at 0 in each test. An upload reaches the uploader only after a promise step, so tests call
 * `settle` before they look at `transfers`.
 */
import { beforeEach, expect, test } from 'vitest'
import { connectionLostError } from '../link/requestErrors'
import type { RunCommand } from '../methods/command'
import { bindPairingScope } from '../pairing/pairingStorageScope'
import { ManualClock, settle } from '../testing/manualClock'
import { FINGERPRINT, OutgoingPhone, sampleAttachment, uploadedRef } from '../testing/outgoingPhone'
import { composerUploads } from './composerUploads'
import {
  type AttachmentUploader,
  AttachmentUploads,
  UPLOAD_STALL_TIMEOUT_MS,
  UploadCancelled,
  uploadSummary,
} from './uploads'

let clock: ManualClock
let uploads: AttachmentUploads
/** The transfers that were started, in order. */
let transfers: {
  id: string
  progress: (share: number) => void
  end: (failure?: Error) => void
  signal: AbortSignal
}[]
let cancelled: string[]

const uploader: AttachmentUploader = {
  conversationId: 'chat',
  upload: ({ id, name }, progress, signal) =>
    new Promise((resolve, reject) => {
      const end = (failure?: Error) => (failure ? reject(failure) : resolve(uploadedRef(id, name)))
      // Ends the transfer on abort, as a real request would. After `end` this has no effect, since
      // the promise is already settled.
      signal.addEventListener('abort', () => reject(new Error('aborted')))
      transfers.push({ id, progress, end, signal })
    }),
  cancel: async ({ id }) => void cancelled.push(id),
}

beforeEach(() => {
  clock = new ManualClock()
  uploads = new AttachmentUploads(clock, () => {})
  transfers = []
  cancelled = []
})

test('files are uploaded one at a time, and only once even if several callers wait for them', async () => {
  const all = uploads.ensureUploaded(
    [
      sampleAttachment('a'),
      sampleAttachment('b'),
      sampleAttachment('c', { uploaded: uploadedRef('c', 'c') }),
    ],
    uploader,
  )
  // Joins the upload of `a` that is already on its way, so it adds no transfer. Together with `c`,
  // which already has its ref, that leaves two transfers for four requests.
  const again = uploads.startUpload(sampleAttachment('a'), uploader)
  await settle()
  expect(transfers.map(({ id }) => id)).toEqual(['a'])
  transfers[0]?.end()
  // Lets `b`, which waits for `a`, reach the uploader. Without this, `transfers[1]?.end()` would
  // silently do nothing and `all` would never resolve.
  await settle()
  transfers[1]?.end()
  expect((await all).map(({ uploaded }) => uploaded?.id)).toEqual(['on desk: a', 'on desk: b', 'on desk: c'])
  expect(await again).toMatchObject({ id: 'on desk: a' })
  expect(transfers).toHaveLength(2)
})

test('a large file only delays other files of the same chat', async () => {
  uploads.ensureUploaded([sampleAttachment('film'), sampleAttachment('a')], uploader)
  uploads.startUpload(sampleAttachment('b'), { ...uploader, conversationId: 'another' })
  await settle()
  // `a` still waits behind `film`, while `b` belongs to another chat and has its own queue.
  expect(transfers.map(({ id }) => id)).toEqual(['film', 'b'])
})

test('cancelling an upload rejects the promises of all callers, and a file that still arrives is deleted again', async () => {
  // Ignores the abort signal and delivers its file anyway.
  const stubborn: AttachmentUploader = {
    ...uploader,
    upload: async ({ id, name }) => clock.after(5, () => {}) && uploadedRef(id, name),
  }
  const waiting = uploads.startUpload(sampleAttachment('a'), stubborn)
  // Waits for just one promise step: the upload has begun, but its result hasn't been handled yet.
  // After `settle` it would be done, and `waiting` would resolve instead of rejecting.
  await Promise.resolve()
  uploads.cancelUpload({ id: 'a' })
  await expect(waiting).rejects.toThrow(UploadCancelled)
  const running = uploads.startUpload(sampleAttachment('b'), uploader)
  await settle()
  uploads.cancelUpload({ id: 'b' })
  await expect(running).rejects.toThrow(UploadCancelled)
  // `stubborn` doesn't record its transfers, so index 0 is `b` here and index 1 is `c` below.
  expect([transfers[0]?.signal.aborted, uploads.uploadStateOf('b')]).toEqual([true, undefined])

  const done = uploads.startUpload(sampleAttachment('c'), uploader)
  await settle()
  transfers[1]?.end()
  await done
  // This upload is already done, so there is nothing to abort, and the file is deleted through the
  // uploader's `cancel`.
  uploads.cancelUpload({ id: 'c' })
  expect(cancelled).toContain('on desk: c')
})

test('a failed upload reports its error, and the next start tries again', async () => {
  const first = uploads.startUpload(sampleAttachment('a'), uploader)
  await settle()
  transfers[0]?.end(new Error('No room.'))
  await expect(first).rejects.toThrow('No room.')
  expect(uploads.uploadStateOf('a')).toEqual({ status: 'failed', error: 'No room.' })
  // A failed task doesn't count as existing, so this starts a second transfer instead of returning
  // the old rejection.
  uploads.startUpload(sampleAttachment('a'), uploader)
  await settle()
  // Progress is limited to the range from 0 to 1, so 1.4 is stored as 1.
  transfers[1]?.progress(1.4)
  expect(uploads.uploadStateOf('a')).toEqual({ status: 'uploading', progress: 1 })
})

test('an upload without progress fails like a lost connection', async () => {
  const upload = uploads.startUpload(sampleAttachment('a'), uploader)
  // Expected before the clock moves, so that the rejection already has a handler when it happens.
  const outcome = expect(upload).rejects.toThrow(connectionLostError().message)
  await clock.advance(UPLOAD_STALL_TIMEOUT_MS - 1)
  // Progress restarts the time limit. 59,999 ms later the upload is still running, and the one
  // after that completes the 60,000 ms.
  transfers[0]?.progress(0.5)
  await clock.advance(UPLOAD_STALL_TIMEOUT_MS - 1)
  expect(uploads.uploadStateOf('a')?.status).toBe('uploading')
  await clock.advance(1)
  await outcome
  // The stall timer is stopped however the upload ends, so none may be left.
  expect(clock.pendingTimers).toBe(0)
})

test('after the app was suspended, an upload first gets some time to make progress', async () => {
  const upload = uploads.startUpload(sampleAttachment('a'), uploader)
  await settle()
  clock.adjust(UPLOAD_STALL_TIMEOUT_MS)
  // The whole limit passes once more without progress, and still the upload isn't aborted: what
  // the transfer reports next counts.
  await clock.advance(UPLOAD_STALL_TIMEOUT_MS)
  transfers[0]?.progress(0.5)
  transfers[0]?.end()
  expect(await upload).toMatchObject({ id: 'on desk: a' })
})

test("a queued file isn't uploaded if the phone was paired with another computer in the meantime", async () => {
  const phone = new OutgoingPhone()
  const requestedNames: string[] = []
  const command = (async (_: string, { attachment }: { attachment: { name: string } }) => {
    requestedNames.push(attachment.name)
    // The pairing changes while `a` is being uploaded and `b` is still queued, so `b` must notice
    // it when its turn comes.
    bindPairingScope('another computer')
    return uploadedRef('a', 'a')
  }) as unknown as RunCommand
  const chatUploader = composerUploads(command, 'chat', phone.outgoing)
  const [first, second] = [sampleAttachment('a', { data: 'YQ==' }), sampleAttachment('b', { data: 'Yg==' })]
  await expect(uploads.ensureUploaded([first, second], chatUploader)).rejects.toThrow(
    connectionLostError().message,
  )
  expect(requestedNames).toEqual(['a.txt'])
})

test('signing out stops all uploads', async () => {
  const { outgoing } = new OutgoingPhone()
  // Both uploads are going to reject. Without the `catch`, these would be unhandled rejections.
  for (const id of ['a', 'b']) outgoing.uploads.startUpload(sampleAttachment(id), uploader).catch(() => {})
  await settle()
  outgoing.deleteMessagesAndDrafts(FINGERPRINT)
  await settle()
  // `b` was queued behind `a`. When its turn comes, its task is gone, so it ends before the
  // uploader is called.
  expect(transfers.map(({ id, signal }) => [id, signal.aborted])).toEqual([['a', true]])
})

test('summarizes the progress of several uploads', () => {
  const at = (progress: number) => ({ status: 'uploading', progress }) as const
  // Only the two running uploads count for the average: (0.2 + 0.6) / 2 = 0.4. The missing state
  // is counted nowhere.
  expect(uploadSummary([at(0.2), undefined, at(0.6), { status: 'failed', error: '' }])).toEqual({
    uploading: 2,
    failed: 1,
    progress: 0.4,
  })
  // With nothing running there is no average to divide, so the progress counts as complete.
  expect(uploadSummary([]).progress).toBe(1)
})

/*
 * Checks the order of the rules in `decideSend`. Several rows meet the conditions of more than one
 * rule, so they fail if a rule moves ahead of the one that should win.
 */
import { expect, test } from 'vitest'
import { decideSend, type MessageSendConditions } from './sendDecision'

/**
 * No rule matches these values, so the unchanged row falls through to "send". Each row names only
 * what differs.
 */
const READY: MessageSendConditions = {
  content: true,
  errorShown: false,
  tooManyFiles: false,
  online: true,
  sendsOffline: false,
  waitingForUploads: false,
  uploads: 'none',
  queues: false,
  canQueue: true,
}

test.each<[string, Partial<MessageSendConditions>]>([
  ['send', {}],
  ['none', { content: false, errorShown: true, online: false }],
  ['error', { errorShown: true, uploads: 'failed', online: false }],
  ['too-many-files', { tooManyFiles: true, online: false, sendsOffline: true, uploads: 'uploading' }],
  ['offline', { online: false }],
  ['send', { online: false, sendsOffline: true, uploads: 'failed' }],
  ['queue', { online: false, sendsOffline: true, uploads: 'uploading', queues: true }],
  ['uploading', { waitingForUploads: true, uploads: 'failed' }],
  ['upload-failed', { uploads: 'failed', queues: true }],
  ['upload-then-send', { uploads: 'uploading', queues: true }],
  ['queue', { uploads: 'uploading', queues: true, sendsOffline: true }],
  ['queue', { uploads: 'done', queues: true }],
  ['send', { uploads: 'done', queues: true, canQueue: false }],
])('decides "%s" for %o', (expected, conditions) => {
  const decision = decideSend({ ...READY, ...conditions })
  // A hold is compared by its reason, because `do` alone would be the same for all holds.
  expect(decision.do === 'hold' ? decision.reason : decision.do).toBe(expected)
})

/*
 * Checks the scripts in two ways: plain calls to the search that matches a message to a script,
 * and whole conversations on a started demo desktop. The conversations send commands to create a
 * chat and start a turn, move the desktop's clock by hand, and then read the chat back. Nothing is
 * worth reading before the clock has been advanced far enough for the reply. Each of these tests
 * starts its own desktop and closes it at the end.
 */
import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { startDemoDesktop } from '../startDemoDesktop.ts'
import { findScriptedReply, scriptedReplies } from './scriptedReplies.ts'
import { scriptedRepliesThatFail } from './scripts/scriptedRepliesThatFail.ts'

/**
 * Serves as chat title, message and label of a failed check. The fallback covers a script with an
 * empty trigger list.
 */
const triggerOf = (script: (typeof scriptedReplies)[number]) => script.triggers[0] ?? 'good evening'

test('every script is triggered by each of its words and is listed in the README', () => {
  // "changes" contains "hang", but a letter stands before it, so no trigger is found and the
  // search falls back to the first text reply, which also heads the full list.
  expect(findScriptedReply('Show me the changes.')).toBe(scriptedReplies[0])
  const readme = readFileSync(path.join(import.meta.dirname, '../../README.md'), 'utf8')
  for (const script of scriptedReplies) {
    // The trigger stands in mid-sentence, and no longer trigger of another script may match the
    // same text. Of two scripts that share a trigger, the later one fails here, because the sort
    // keeps list order for equal lengths.
    for (const trigger of script.triggers)
      expect(findScriptedReply(`Please: ${trigger}.`), trigger).toBe(script)
    // The README must hold the description word for word, so rewording one means changing both.
    expect(readme).toContain(script.description)
  }
})

// What a user adds to such a message may hold trigger words of other scripts. That must not
// matter, because the patterns for app messages are tried before any trigger.
test.each([
  ['> [Board] “Where the buoys lie” (page:page-plan)\n\nAdd the ferries', 'edits a page'],
  ['Create an image (aspect ratio 1:1): A dashboard', 'creates a picture'],
  ['> 灯塔\n\n画一张图：时间线', 'creates a picture'],
  ['Edit this image: add a flowchart', 'creates a picture'],
  ['Only notify me when new crash or urgent error reports appear.', 'what a scheduled task does'],
  ['排查最近 24 小时内的异常日志、失败任务或性能退化', 'what a scheduled task does'],
  ['Summarize open pull requests, review statuses, CI checks', 'what a scheduled task does'],
  ['查看当前仓库所有打开的拉取请求，汇总评审进度', 'what a scheduled task does'],
])('the message %j starts the script that %s', (text, description) => {
  expect(findScriptedReply(text).description).toContain(description)
})

test('every script reaches its intended end once the user has answered all of its requests', async () => {
  const desktop = await startDemoDesktop({ time: 'by hand' })
  const [sample] = await desktop.threads()
  const command = (type: string, fields: object) =>
    desktop.request('orchestration.dispatchCommand', { type, commandId: randomUUID(), ...fields })
  // All scripts run side by side, each in a chat of its own, so one stretch of advanced time
  // serves them all.
  const chats = await Promise.all(
    scriptedReplies.map(async (script, index) => {
      const threadId = `script-${index}`
      const { projectId, modelSelection } = sample!
      await command('thread.create', { threadId, projectId, title: triggerOf(script), modelSelection })
      const message = { messageId: randomUUID(), role: 'user', text: triggerOf(script), attachments: [] }
      await command('thread.turn.start', { threadId, message })
      return { threadId, script }
    }),
  )
  // A script may ask again after an answer, so time and answers alternate. Answers given in the
  // sixth round get no further time.
  for (let round = 0; round < 6; round++) {
    await desktop.advance(60_000)
    for (const { threadId } of chats) {
      for (const { requestId, kind, status } of (await desktop.thread(threadId))!.pendingInteractions) {
        // A request that is already settled can still be listed and must not be answered again.
        if (status !== 'pending') continue
        if (kind === 'approval')
          await command('thread.approval.respond', { threadId, requestId, decision: 'accept' })
        else
          await command('thread.user-input.respond', {
            threadId,
            requestId,
            answers: { 'question-1': 'Yes' },
          })
      }
    }
  }
  for (const { threadId, script } of chats) {
    const { latestTurn, messages } = (await desktop.thread(threadId))!
    // A script from the failing group may also end in an error or never finish; the others must
    // complete.
    const states = scriptedRepliesThatFail.includes(script)
      ? ['completed', 'error', 'running']
      : ['completed']
    expect(states, triggerOf(script)).toContain(latestTurn?.state)
    // Holds for failing scripts too: even a turn that stays running may not leave a half-streamed
    // message.
    expect(
      messages.some(message => message.streaming),
      triggerOf(script),
    ).toBe(false)
  }
  await desktop.close()
})

test('a reply that quotes a long message never cuts an emoji in half', async () => {
  const desktop = await startDemoDesktop({ time: 'by hand' })
  // An emoji takes two UTF-16 units, so the first one fills units 80 and 81. A plain cut after 80
  // units would split it; the reply must keep it whole and drop the second.
  const text = `${'a'.repeat(79)}💡💡`
  for (const threadId of ['thread-tests', 'thread-tarnbot-ada']) {
    const message = { messageId: randomUUID(), role: 'user', text, attachments: [] }
    const command = { type: 'thread.turn.start', commandId: randomUUID(), threadId, message }
    await desktop.request('orchestration.dispatchCommand', command)
    await desktop.advance(10_000)
    expect((await desktop.thread(threadId))!.messages.at(-1)!.text).toContain('a💡”')
  }
  await desktop.close()
})

test('the website can be started in every chat, even in one without a project', async () => {
  const desktop = await startDemoDesktop({ time: 'by hand' })
  const [sample] = await desktop.threads()
  const threadId = 'site'
  const command = (type: string, fields: object) =>
    desktop.request('orchestration.dispatchCommand', { type, commandId: randomUUID(), threadId, ...fields })
  const { modelSelection } = sample!
  await command('thread.create', { projectId: 'project-home', title: 'Site', modelSelection })
  const message = { messageId: randomUUID(), role: 'user', text: 'start the website', attachments: [] }
  await command('thread.turn.start', { message })
  await desktop.advance(30_000)
  const reply = (await desktop.thread(threadId))!.messages.at(-1)!.text
  // Takes the address from the Markdown link in the reply. Without a link, exec returns null and
  // the destructuring throws, which fails the test.
  const [, address] = /\((http:.*?)\)/.exec(reply)!
  expect(await (await fetch(address!)).text()).toContain('<title>The lighthouse</title>')
  // The file name is appended directly, so the address in the reply has to end with a slash.
  expect((await fetch(`${address}style.css`)).status).toBe(200)
  await desktop.close()
})

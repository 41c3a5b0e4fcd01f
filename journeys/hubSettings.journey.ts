// Tests the settings of a hub while its workers run, while someone else changes them too, and without a connection.
import { randomUUID } from 'node:crypto'
import type { DemoDesktop } from '@tarn/demo-desktop'
import { DRAFT_SAVE_MS } from '../src/tarn/outgoing/drafts'
import { expect, type Phone, test } from './phone'
import { timeoutFactor } from './timeoutFactor'

const projectId = 'hub-season'
const logicalPath = 'instructions.md'

/**
 * Each call gets a new request ID, so two equal requests can be told apart. `params` comes last
 * and could replace the ID or the project.
 */
const sendProjectRequest = (desktop: DemoDesktop, method: string, params = {}) =>
  desktop.request(`projectAgent.${method}`, { requestId: randomUUID(), projectId, ...params })

/**
 * Reads the document directly from the computer, whatever the phone shows. The revision is needed
 * for the next `writeDocument`, which names the revision that it expects to replace.
 */
async function readInstructions(desktop: DemoDesktop): Promise<{ content: string; revision: number }> {
  const { document } = (await desktop.request('projectAgent.readDocument', { projectId, logicalPath })) as {
    document: { content: string; revision: number }
  }
  return document
}

/**
 * Without `tab`, the sheet stays on the tab that it opens with. The first test relies on this:
 * after closing the sheet on “Memory”, it expects to find the instructions there again.
 */
async function openSettings(phone: Phone, tab?: string) {
  await phone.page.getByRole('button', { name: /tokens/ }).click()
  if (tab) await phone.page.getByRole('tab', { name: tab }).click()
}

test('entered text is kept while workers run, after the sheet closes, and if the text has changed at the computer', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  const instructions = page.getByRole('textbox', { name: logicalPath })
  await phone.wasPaired()
  await phone.open(`/hubs/${projectId}`)
  await openSettings(phone)
  await phone.fill('Project goal', 'The lamp burns')
  await page.getByRole('tab', { name: 'Memory' }).click()
  await instructions.fill('Ask me first.')

  // Both counts are taken before the run starts, so that only the requests caused by it are
  // compared below.
  const documentReadCount = (await desktop.receivedRequests('projectAgent.readDocument')).length
  const overviewReadCount = (await desktop.receivedRequests('projectAgent.getOverview')).length
  await desktop.request('orchestration.dispatchCommand', {
    type: 'thread.turn.start',
    commandId: randomUUID(),
    threadId: 'thread-hub-season',
    message: { messageId: randomUUID(), role: 'user', text: 'delegate the lamp', attachments: [] },
  })
  // Three more reads of the overview show that the run has really refreshed the page. Only then
  // does it mean something that the text is still there.
  await desktop.untilReceived('projectAgent.getOverview', overviewReadCount + 3)
  await expect(instructions).toHaveValue('Ask me first.')
  // The refreshes must not read the document again, because its text is being edited.
  expect(await desktop.receivedRequests('projectAgent.readDocument')).toHaveLength(documentReadCount)

  await page.getByRole('button', { name: 'Close', exact: true }).last().click()
  // The field has to be gone first. Otherwise, the next check might find the old field and not a
  // restored draft.
  await expect(instructions).toHaveCount(0)
  await openSettings(phone)
  await expect(instructions).toHaveValue('Ask me first.')
  await expect(page.getByText('Not saved yet')).toBeVisible()

  // The computer replaces the document while the phone still has a draft that is based on the
  // older revision, so the next attempt to save meets a conflict.
  const { revision } = await readInstructions(desktop)
  await sendProjectRequest(desktop, 'writeDocument', {
    logicalPath,
    content: 'Paint it red.',
    expectedRevision: revision,
  })
  // This attempt doesn't overwrite the other text. It leads to a message, after which the user can
  // switch between both versions before saving again.
  await page.getByRole('button', { name: 'Save document' }).click()
  await page.getByRole('button', { name: 'OK', exact: true }).click()
  await expect(instructions).toHaveValue('Ask me first.')
  await page.getByRole('button', { name: 'On your computer' }).click()
  await expect(instructions).toHaveValue('Paint it red.')
  await page.getByRole('button', { name: 'My text' }).click()
  await page.getByRole('button', { name: 'Save document' }).click()
  // Polls the computer, because the click returns before the document has been written.
  await expect.poll(async () => (await readInstructions(desktop)).content).toBe('Ask me first.')
  await phone.sees('Saved')

  await instructions.fill('Ask me twice.')
  await phone.sees('Not saved yet')
  // On phones, the field keeps the focus when a button is tapped.
  await page.getByRole('button', { name: 'Save document' }).dispatchEvent('click')
  // Without `exact`, this would also match “Not saved yet”, because Playwright then ignores case
  // and accepts parts of a text.
  await expect(page.getByText('Saved', { exact: true })).toBeVisible()
  // The focus matters for the next step: a field that is focused but has no unsaved text must
  // still take over a new version from the computer.
  await expect(instructions).toBeFocused()
  await sendProjectRequest(desktop, 'writeDocument', {
    logicalPath,
    content: 'Never ask.',
    expectedRevision: (await readInstructions(desktop)).revision,
  })
  // The phone has to connect again, and what it loads then includes the change that was just made.
  await desktop.dropConnections()
  await expect(instructions).toHaveValue('Never ask.')

  await page.getByRole('tab', { name: 'General' }).click()
  // The goal was entered at the beginning and never saved, so it has to outlast the run, the
  // closed sheet and the lost connection.
  await expect(page.getByLabel('Project goal', { exact: true })).toHaveValue('The lamp burns')
  await expect(page.getByText('Project goal · not saved yet')).toBeVisible()
})

test("a document that couldn't be loaded can't be saved, and loads when the connection is back", async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  const context = page.context()
  await phone.wasPaired()
  await phone.open(`/hubs/${projectId}`)
  await openSettings(phone, 'Memory')
  await page.getByRole('textbox', { name: logicalPath }).fill('Ask me first.')
  // The page goes offline first, so that it can't connect again as soon as the desktop drops the
  // existing connections.
  await context.setOffline(true)
  await desktop.dropConnections()
  await page.getByRole('button', { name: 'notes.md' }).click()
  // The text of this document was never read, so there is nothing yet that could be saved.
  await expect(page.getByRole('button', { name: 'Save document' })).toHaveCount(0)
  await context.setOffline(false)
  // Connecting again can take a while, so the limit is generous and grows with the factor: a
  // factor of 2 would allow 60 seconds.
  await expect(page.getByRole('textbox', { name: 'notes.md' })).toHaveValue(/Decisions so far/, {
    timeout: 30_000 * timeoutFactor,
  })
  await page.getByRole('button', { name: logicalPath }).click()
  // The draft of the first document has to survive both the outage and the switch to another
  // document.
  await expect(page.getByRole('textbox', { name: logicalPath })).toHaveValue('Ask me first.')
})

test('saving sends only what was changed here, and changes by others are shown right away', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  const name = page.getByLabel('Project name', { exact: true })
  const autoApproveSwitch = page.getByRole('switch', { name: 'Auto-approve worker runs' })
  await phone.wasPaired()
  await phone.open(`/hubs/${projectId}`)
  await openSettings(phone)
  await phone.fill('Project goal', 'The lamp burns')
  await desktop.request('orchestration.dispatchCommand', {
    type: 'project.meta.update',
    commandId: randomUUID(),
    projectId,
    title: 'The first ferry',
  })
  // The name wasn't edited here, so it follows the computer, while the goal keeps the unsaved
  // text.
  await expect(name).toHaveValue('The first ferry')
  await expect(page.getByLabel('Project goal', { exact: true })).toHaveValue('The lamp burns')

  // The refusal hits the request that the switch sends. After the message is confirmed, the switch
  // has to be off again.
  await desktop.refuse('projectAgent.configure', 'Not now.', undefined, 1)
  await autoApproveSwitch.click()
  await page.getByRole('button', { name: 'OK', exact: true }).click()
  await expect(autoApproveSwitch).not.toBeChecked()
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  // One request is the refused one from the switch, the other comes from “Save”.
  await expect.poll(async () => (await desktop.receivedRequests('projectAgent.configure')).length).toBe(2)
  await autoApproveSwitch.click()
  await expect(autoApproveSwitch).toBeChecked()
  // The name was only changed at the computer. If saving sent all fields, an outdated name could
  // have replaced it.
  await expect(name).toHaveValue('The first ferry')
  await page.getByRole('tab', { name: 'Advanced' }).click()
  await sendProjectRequest(desktop, 'pause')
  // The coordinator was paused at the computer, so this button only appears if the open tab
  // follows that change.
  await page.getByRole('button', { name: 'Resume coordinator' }).click()
  await expect(page.getByRole('button', { name: 'Pause coordinator' })).toBeVisible()

  // The deletion is confirmed with the current name of the hub, which is the one that was set at
  // the computer above.
  await phone.fill('Project name', 'The first ferry')
  await page.getByRole('button', { name: 'Delete permanently' }).click()
  await expect(page).toHaveURL(`${desktop.origin}/hubs`)
  const { summaries } = (await desktop.request('projectAgent.listSummaries')) as {
    summaries: { projectId: string }[]
  }
  // Leaving the page doesn't prove the deletion, so the list on the computer is checked too.
  expect(summaries.map(hub => hub.projectId)).not.toContain(projectId)
})

test('a text that was saved just before a reload is no longer a draft, and the user resolves a conflict between two new texts', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  const goal = page.getByLabel('Project goal', { exact: true })
  // Asks the computer for the goal. The field on the phone may show a draft that was never saved.
  const readGoal = async () => {
    const { config } = (await desktop.request('projectAgent.getOverview', { projectId })) as {
      config: { goal: string }
    }
    return config.goal
  }
  await phone.wasPaired()
  await phone.open(`/hubs/${projectId}`)
  await openSettings(phone)
  await goal.fill('The lamp burns')
  // Gives the draft time to be stored. Otherwise, the reload wouldn't show whether a stored draft
  // is recognized as saved.
  await page.waitForTimeout(DRAFT_SAVE_MS)
  // The computer saves the goal but doesn't answer, so the phone doesn't know about the success
  // when it is reloaded.
  await desktop.injectFault('projectAgent.configure', { kind: 'unanswered' }, 1)
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await expect.poll(readGoal).toBe('The lamp burns')
  await page.reload()
  await openSettings(phone)
  await expect(goal).toHaveValue('The lamp burns')
  await sendProjectRequest(desktop, 'configure', { goal: 'Ships first' })
  // A leftover draft would hold on to the old text here. The field only follows the computer if
  // its text no longer counts as a draft.
  await expect(goal).toHaveValue('Ships first', { timeout: 20_000 })
  await phone.fill('Project name', 'Ferries')
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await desktop.untilReceived('projectAgent.configure', 2)
  // Only the name was edited, so saving it must leave the goal from the computer alone.
  expect(await readGoal()).toBe('Ships first')

  await goal.fill('Half a wish')
  await page.waitForTimeout(DRAFT_SAVE_MS)
  // Leaves the app before the goal changes at the computer. The stored draft is then still based
  // on “Ships first” when the app opens again and finds “Boats first”.
  await page.goto('about:blank')
  await sendProjectRequest(desktop, 'configure', { goal: 'Boats first' })
  await phone.open(`/hubs/${projectId}`)
  await openSettings(phone)
  await phone.sees('This was changed to “Boats first” on your computer. Saving your text will replace it.')
  await page.getByRole('button', { name: 'Discard my text' }).click()
  await expect(goal).toHaveValue('Boats first')
})

test('when a hub is deleted at the computer, its settings close and a button leads to the other hubs', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open(`/hubs/${projectId}`)
  await openSettings(phone, 'Advanced')
  // The name has to be given as confirmation. The hub still has its initial name in this test.
  await sendProjectRequest(desktop, 'delete', { confirmName: 'Ready for the season' })
  await phone.sees('This project is no longer on your computer.')
  await page.getByRole('button', { name: 'Projects', exact: true }).click()
  await expect(page).toHaveURL(`${desktop.origin}/hubs`)
})

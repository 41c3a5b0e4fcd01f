// The user selects the model, effort and permissions of a chat on the phone, and the computer uses them. The phone also
// shows the usage limits.
import { chooseAtComputer, modelOption } from './chatOptions'
import { everywhere } from './everywhere'
import { expect, test } from './phone'

/**
 * The address names both the project and the chat, so a test can open the settings of the existing
 * chat 'thread-tests' without opening the chat first.
 */
const CHAT_MODELS_PAGE = '/models?projectId=project-lighthouse&sessionId=thread-tests'

test('the next turn runs with the model, effort and access chosen for the chat', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  // openChat returns the id of the chat. The test needs it for the address of the models page and
  // to look up the same thread at the computer.
  const chat = await phone.openChat('lamp flicker')
  await phone.open(`/models?projectId=project-lighthouse&sessionId=${chat}`)
  await page.getByRole('button', { name: 'How hard to think' }).click()
  await page.getByRole('radio', { name: 'Low' }).click()
  await page.getByRole('button', { name: 'Permissions' }).click()
  await page.getByRole('radio', { name: 'Full access' }).click()
  // Choosing 'Full access' isn't enough: a sheet asks for confirmation, and its button has the
  // same label. Searching inside the sheet avoids confusing the two.
  const question = page.getByTestId('confirm-bottom-sheet')
  await question.getByRole('button', { name: 'Full access' }).click()
  await expect(page.getByRole('button', { name: 'Permissions: Full access' })).toBeVisible()
  await page.getByRole('radio', { name: 'Claude Sonnet 5.5' }).click()
  // Reads the selection from the computer, not from the phone. The poll ends when the new model
  // has arrived there, so the turn below can't be sent before the change.
  const modelAtComputer = async () => (await desktop.thread(chat))?.modelSelection
  await expect.poll(modelAtComputer).toMatchObject({ model: 'claude-sonnet-5-5' })

  await phone.openChat('lamp flicker')
  await expect(phone.field).toBeVisible()
  await phone.say('Go on')
  // The list of requests is read after this wait, so its first entry is the turn that 'Go on' has
  // started.
  await desktop.untilReceived('thread.turn.start')
  const [request] = await desktop.receivedRequests('thread.turn.start')
  // The labels must arrive as the computer's own values: 'Low' as effort 'low', and 'Full access'
  // as 'full-access'. Additional fields in the payload are ignored.
  expect(request?.payload).toMatchObject({
    modelSelection: { provider: 'claudeAgent', model: 'claude-sonnet-5-5', options: { effort: 'low' } },
    runtimeMode: 'full-access',
  })
})

test("opening the model sheet doesn't reopen a closed keyboard", async ({ phone }) => {
  const { page } = phone
  await phone.pair()
  await phone.openChat('lamp flicker')
  await phone.write('Half a sentence')
  // Taking the focus from the field is what closes the keyboard on a phone. The draft stays in the
  // field, so the sheet opens over a chat with unsent text.
  await phone.field.blur()
  await page.waitForTimeout(400)
  const model = page.getByRole('button', { name: /^Model: / })
  await model.click()
  await expect(page.getByRole('dialog')).toBeVisible()
  await page.keyboard.press('Escape')
  // The focus must return to the button that opened the sheet. If it went to the text field, the
  // keyboard would open again.
  await expect(model).toBeFocused()
  // A delayed focus change would escape the first check, so the focus is checked again after 400
  // ms.
  await page.waitForTimeout(400)
  await expect(model).toBeFocused()
})

test('a new chat uses the selected account, even if the user selects another project afterwards', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/?projectId=project-lighthouse')
  await phone.write('Words that wait for the lighthouse')
  await phone.openDrawer()
  await page.getByRole('button', { name: /^Three eggs/ }).click()
  await expect(page.getByRole('heading', { name: /^Three eggs/ })).toBeVisible()
  await phone.write('What goes with it?')
  await page.getByRole('button', { name: /^Model: / }).click()
  await page.getByRole('button', { name: 'Account: Claude' }).click()
  await page.getByRole('radio', { name: /^Claude \(work\)/ }).click()
  // Choosing another account inside this chat opens a sheet, and its 'New chat' button carries the
  // typed text over to a new chat.
  await page.getByTestId('confirm-bottom-sheet').getByRole('button', { name: 'New chat' }).click()
  // Neither text may be lost: the text from the open chat comes first, then an empty line, then
  // the draft that was already waiting for the project.
  await expect(phone.field).toHaveValue('What goes with it?\n\nWords that wait for the lighthouse')

  await page.getByRole('button', { name: 'Choose project' }).click()
  await page.getByRole('button', { name: 'Logbook' }).click()
  // This button shows that Logbook is now selected. Sending earlier could create the chat in the
  // previous project.
  await page.getByRole('button', { name: 'Remove Logbook' }).waitFor()
  await phone.send()
  await desktop.untilReceived('thread.create')
  const [request] = await desktop.receivedRequests('thread.create')
  // The project is the one selected last, but the account is the one selected before it. Both
  // accounts have the provider 'claudeAgent', so instanceId is what tells them apart.
  expect(request?.payload).toMatchObject({
    projectId: 'project-logbook',
    modelSelection: { provider: 'claudeAgent', instanceId: 'claude_work' },
  })
})

everywhere(
  'each project keeps its own account when the user switches projects before sending',
  async ({ phone, desktop }) => {
    // The menu entry contains the name of the current project, so `from` must be the project that
    // is selected now, or the second tap finds nothing. The final wait keeps later steps from
    // acting on the old project.
    const switchProject = async (from: string, to: string) => {
      for (const name of ['Add photos, files or apps', `Project: ${from}`, to]) await phone.tap(name)
      await phone.sees(`What should we build in ${to}?`)
    }
    await phone.wasPaired()
    await phone.open('/?projectId=project-lighthouse')
    // When the project has loaded, an open menu for another one closes.
    await phone.sees('What should we build in Lighthouse?')
    await phone.write('Read the log')
    // Opens the model sheet, then its list of accounts, then selects the work account. The names
    // must be tapped in this order, because each tap reveals the next one.
    for (const name of [/^Model: /, 'Account: Claude', /^Claude \(work\)/]) await phone.tap(name)
    await phone.sees('Account: Claude (work)')
    await phone.tap('Close')
    await switchProject('Lighthouse', 'Logbook')
    await phone.send()
    await desktop.untilReceived('thread.create')
    await phone.tap('Back')
    await switchProject('Logbook', 'Lighthouse')
    await phone.say('Light the lamp')
    // 'thread.create' was already received for the first chat, so it can't signal the second one.
    // The text of the second message can.
    await desktop.untilReceived('Light the lamp')
    const requests = await desktop.receivedRequests('thread.create')
    // The array must match in length and order. Logbook was sent first and still has
    // 'claudeAgent', although 'claude_work' was selected for Lighthouse just before. Lighthouse
    // still has 'claude_work' after the detour.
    expect(requests.map(({ payload }) => payload)).toMatchObject([
      { projectId: 'project-logbook', modelSelection: { instanceId: 'claudeAgent' } },
      { projectId: 'project-lighthouse', modelSelection: { instanceId: 'claude_work' } },
    ])
  },
)

everywhere(
  "a new chat runs with the model that the project's newest chat got while the home page was open",
  async ({ phone, desktop }) => {
    await phone.wasPaired()
    await phone.open('/?projectId=project-logbook')
    await phone.write('Read the log')
    // The page must first show the old model. Otherwise the label below could be correct from the
    // start and prove nothing about the update.
    await phone.sees(/^Model: GPT/)
    await chooseAtComputer(desktop, 'thread-tables', modelOption, 'Claude Fable 5.2')
    // The message is sent after the label has changed, so the request must contain the model that
    // the user sees.
    await phone.sees(/^Model: Claude Fable 5.2/)
    await phone.send()
    await desktop.untilReceived('thread.create')
    const [request] = await desktop.receivedRequests('thread.create')
    expect(request?.payload).toMatchObject({ modelSelection: { model: 'claude-fable-5-2' } })
  },
)

test('plan mode is shown in the chat, even if it was turned on at the computer', async ({
  phone,
  desktop,
}) => {
  await phone.wasPaired()
  const threadId = await phone.openChat('lamp flicker')
  // The chat is open before the mode changes, so the label has to appear and disappear through
  // live updates, not through loading the page.
  await expect(phone.field).toBeVisible()
  // The command id is derived from the mode, which gives 'plan-plan' and 'plan-default'. Setting
  // the same mode twice would repeat an id.
  const setModeAtComputer = (interactionMode: 'plan' | 'default') =>
    desktop.request('orchestration.dispatchCommand', {
      type: 'thread.interaction-mode.set',
      commandId: `plan-${interactionMode}`,
      threadId,
      interactionMode,
      createdAt: new Date().toISOString(),
    })
  await setModeAtComputer('plan')
  await phone.sees('Plan first')
  await setModeAtComputer('default')
  await phone.seesNoMore('Plan first')
})

test('a setting that the computer rejects is reverted', async ({ phone, desktop }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open(CHAT_MODELS_PAGE)
  // The name matches as a part of the full label, so this locator finds the button whatever effort
  // it shows.
  const effort = page.getByRole('button', { name: 'How hard to think' })
  await expect(effort).toHaveAccessibleName('How hard to think: Medium')
  const before = await desktop.thread('thread-tests')
  // The refusal must be in place before the click, so that it meets the command that changes the
  // effort.
  await desktop.refuse('orchestration.dispatchCommand', 'This chat is locked.', undefined, 1)
  await effort.click()
  // Without `exact`, 'High' would also match a longer label that contains the word, in upper or
  // lower case.
  await page.getByRole('radio', { name: 'High', exact: true }).click()
  await expect(page.getByText('This chat is locked.')).toBeVisible()
  await page.getByRole('button', { name: 'OK' }).click()
  await expect(effort).toHaveAccessibleName('How hard to think: Medium')
  // The label shows that the phone went back to Medium. This compares the computer's selection
  // with the one from before the click, which must not have changed either.
  expect((await desktop.thread('thread-tests'))?.modelSelection).toEqual(before?.modelSelection)
})

test.describe('in the component gallery', () => {
  test.use({ gallery: true })

  test('sixty models can be searched, and the selected one is still the default after a reload', async ({
    phone,
  }) => {
    const { page } = phone
    await phone.wasPaired()
    await phone.open('/gallery?section=models')
    const open = () => page.getByRole('button', { name: 'Model of a new chat' }).click()
    const sheet = page.getByTestId('model-sheet')
    await open()
    await sheet.getByRole('button', { name: /^Agent/ }).click()
    await expect(sheet.getByRole('radio', { name: 'Devin, Not installed' })).toBeDisabled()
    await sheet.getByRole('radio', { name: 'OpenCode' }).click()
    // The search must leave exactly one model, because the next line clicks a radio button without
    // naming it, and Playwright rejects a click that matches several elements.
    await sheet.getByLabel('Search models').fill('hazel/pro')
    await sheet.getByRole('radio').click()
    await expect(sheet).toBeHidden()

    // The reload discards everything in memory, so the selection must come from storage. The
    // shorter search 'hazel' may find several models, and the checked one is identified by its
    // state.
    await page.reload()
    await open()
    await sheet.getByLabel('Search models').fill('hazel')
    await expect(sheet.getByRole('radio', { checked: true })).toHaveAccessibleName('Hazel Pro')
  })

  test('usage limits change color at 75% and 90%', async ({ phone }) => {
    const { page } = phone
    await phone.wasPaired()
    await phone.open('/gallery?section=usage')
    await page.getByRole('button', { name: 'Usage', exact: true }).click()
    const sheet = page.getByTestId('usage-sheet')
    await expect(sheet.getByText('Notice: approaching usage limit.')).toBeVisible()
    const colorOf = (used: number) =>
      sheet.getByText(`${used}% used`).evaluate(element => getComputedStyle(element).color)
    // 74 is just below the first limit, and 75 and 90 are exactly on the limits. A set of three
    // colors means that no two of them are equal, and 100 must still look like 90.
    const [calm, warns, alarms, full] = await Promise.all([74, 75, 90, 100].map(colorOf))
    expect(new Set([calm, warns, alarms]).size).toBe(3)
    expect(full).toBe(alarms)
  })
})

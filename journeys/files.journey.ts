// Tests how the user reads the files of a project, and reviews and commits what an agent has changed in them.
import { copyFileSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { startDemoDesktop } from '@tarn/demo-desktop'
import { DRAFT_SAVE_MS } from '../src/tarn/outgoing/drafts'
import { everywhere } from './everywhere'
import { expect, Phone, test, webBuild } from './phone'

test('a file that the agent mentions can be opened, and its changes can be reviewed', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await page.getByRole('link', { name: 'src/dimmer.ts' }).click()
  await expect(page.getByText('almanac.localHour(now)')).toBeVisible()
  await page.getByRole('button', { name: 'Close' }).click()
  // Wait until the browser has gone back, which takes a moment longer than closing the file. The page can't be reloaded
  // before.
  await expect(page).toHaveURL(/session/)
  // The phone shows the saved chat before the computer can confirm which names are files. They still have to be links.
  await page.reload()
  await expect(page.getByRole('link', { name: 'src/dimmer.ts' })).toBeVisible()

  await page.getByRole('button', { name: 'Chat options' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'More' }).click()
  await page.getByRole('button', { name: /^Changes \(\d\)$/ }).click()
  await page.getByRole('button', { name: 'src/dimmer.ts' }).click()
  // The diff shows the removed line as well as the new one. The file itself, opened above, has
  // only `almanac.localHour(now)` in this place.
  await expect(page.getByText('now.getUTCHours()')).toBeVisible()
  await expect(page.getByText('almanac.localHour(now)')).toBeVisible()
})

/** Start of a reply from the demo desktop. The test replaces it with `TEST_REPLY` while it is being transferred. */
const ORIGINAL_REPLY = 'The dimmer read the clock in UTC and'
/**
 * Mixes real file names with words that only look like them, such as `Next.js`. The name `my
 * plan.md` contains a space, so the app can't find it by splitting the text into words. The empty
 * line at the end keeps the rest of the original reply in a paragraph of its own.
 */
const TEST_REPLY = `The site runs on Next.js, without console.log. Saved to docs/my plan.md.

See [the tower](docs/灯塔.txt) and [the rest](docs/rest.md).

`

test('a file name in a reply opens the file that the computer finds for it, even if the computer is slow', async ({
  page,
}) => {
  // The demo computer keeps its files in this folder, so the test can add and change them
  // directly. The test starts its own computer for that and must close it and delete the folder at
  // the end.
  const folder = mkdtempSync(path.join(tmpdir(), 'tarn-names-'))
  const desktop = await startDemoDesktop({ web: webBuild, folder })
  const docs = path.join(folder, 'home/lighthouse/docs')
  writeFileSync(path.join(docs, 'my plan.md'), 'Paint the door.')
  // The agent has also searched in `src`. The link must not open the file with the same name there.
  mkdirSync(path.join(folder, 'home/lighthouse/src/docs'))
  writeFileSync(path.join(folder, 'home/lighthouse/src/docs/灯塔.txt'), 'another one')
  await page.routeWebSocket(/\/ws\?/, socket => {
    const server = socket.connectToServer()
    // The reply is inserted into a string inside a JSON message, so its line breaks and quotes
    // must be escaped. `slice` removes the quotes that `stringify` puts around the text, because
    // the message already has its own.
    const reply = JSON.stringify(TEST_REPLY).slice(1, -1)
    server.onMessage(message => socket.send(String(message).replaceAll(ORIGINAL_REPLY, reply)))
  })
  await desktop.injectFault('projects.resolveWorkspaceFileReferences', { kind: 'late', ms: 1500 }, 1000)
  const phone = new Phone(page, desktop)
  await phone.wasPaired()
  await phone.openChat('lamp flicker')

  // Tapped while the answers about file names are still 1.5 seconds late, so the link has to wait
  // for the right file instead of guessing.
  await page.getByRole('link', { name: 'the tower' }).click()
  await expect(page.getByText('灯塔每晚日落时点亮。')).toBeVisible()
  await page.getByRole('button', { name: 'Close' }).click()
  await page.getByRole('button', { name: 'my plan.md', exact: true }).click()
  await expect(page.getByText('Paint the door.')).toBeVisible()
  await page.getByRole('button', { name: 'Close' }).click()
  // `count` looks only once and doesn't wait. That is enough here, because `my plan.md` has
  // already become a button, so the computer has answered. `plan.md` must not be a button of its
  // own, as it is only part of that name, and `rest.md` doesn't exist yet.
  for (const word of ['Next.js', 'console.log', 'plan.md', 'rest.md'])
    expect(await page.getByRole('button', { name: word, exact: true }).count(), word).toBe(0)

  // A file that the agent creates later can be opened then.
  await page.getByRole('link', { name: 'the rest' }).click()
  await expect(page.getByText('There is no file')).toBeVisible()
  // Created only after the first attempt has failed, so the second attempt shows that the app
  // doesn't hold on to the earlier answer.
  writeFileSync(path.join(docs, 'rest.md'), 'Oil the hinges.')
  await page.getByRole('button', { name: 'Close' }).click()
  await page.getByRole('link', { name: 'the rest' }).click()
  await expect(page.getByText('Oil the hinges.')).toBeVisible()
  await desktop.close()
  rmSync(folder, { recursive: true })
})

test('a text file that was loaded only in part says so, both formatted and as source text', async ({
  phone,
}) => {
  const { page } = phone
  await page.routeWebSocket(/\/ws\?/, socket => {
    const server = socket.connectToServer()
    // The file arrives complete and only the flag is changed, so the notice must come from the
    // flag and not from the length of the text. With a string as its pattern, `replace` changes
    // just the first match in a message.
    server.onMessage(message => socket.send(String(message).replace('"truncated":false', '"truncated":true')))
  })
  await phone.wasPaired()
  await phone.open('/file?projectId=project-lighthouse&path=README.md')
  await expect(page.getByText('Keeps the lamp')).toBeVisible()
  await phone.sees('The rest of this file is too long to show here.')
  await phone.tap('Show source')
  await phone.sees('The rest of this file is too long to show here.')
  await phone.open('/document?documentId=lib:tarnbot-ada:letter-to-the-harbour.md')
  await phone.sees('The rest of this file is too long to show here.')
})

test('changes can be staged, committed to a new branch and published', async ({ phone, desktop }) => {
  const { page } = phone
  await phone.wasPaired()
  const [thread] = await desktop.threads()
  await phone.open(`/changes?projectId=${thread?.projectId}`)

  await page.getByTestId('changes-branch-button').click()
  const branches = page.getByTestId('changes-branch-sheet')
  await branches.getByRole('textbox').fill('calm-lamp')
  await branches.getByRole('button', { name: 'Create branch' }).click()
  await expect(page.getByRole('button', { name: 'calm-lamp' })).toBeVisible()

  // The name of the checkbox changes from "Stage" to "Unstage" with its state, so the next line
  // has to look for it under the new name.
  await page.getByRole('checkbox', { name: 'Stage 灯塔.txt' }).click()
  await expect(page.getByRole('checkbox', { name: 'Unstage 灯塔.txt' })).toBeChecked()
  await page.getByRole('button', { name: 'Commit 1 file' }).click()
  const sheet = page.getByTestId('commit-sheet')
  await sheet.getByRole('button', { name: 'Write a message' }).click()
  await expect(sheet.getByRole('textbox')).toHaveValue('Change 灯塔.txt')
  await sheet.getByRole('button', { name: 'Commit', exact: true }).click()
  await expect(sheet.getByText('Committed “Change 灯塔.txt”')).toBeVisible()
  await sheet.getByRole('button', { name: /^(Push 1 commit|Publish Branch)$/ }).click()
  // Waits until the push is over. Closing the sheet earlier would leave the check for "Synced" to
  // race with it.
  await expect(sheet.getByRole('button', { name: /^(Push|Publish)/ })).toHaveCount(0)
  await sheet.getByRole('button', { name: 'Close' }).click()
  await expect(page.getByText('Synced')).toBeVisible()
  // The project starts with four changed files: `dimmer.ts`, `lamp.ts`, `night-log.md` and
  // `灯塔.txt`. One has been committed, so three are left.
  await expect(page.getByRole('checkbox')).toHaveCount(3)

  // While the changes are still loading, the page must not offer "Create PR" as if there were none.
  await desktop.injectFault('git.readWorkingTreeDiff', { kind: 'late', ms: 4000 }, 3)
  await page.reload()
  await expect(page.getByText('Synced')).toBeVisible()
  // `toHaveCount(0)` would keep trying until the button is gone and so miss one that appears only
  // during loading. `count` checks this very moment, in which the diff is still delayed.
  expect(await page.getByRole('button', { name: 'Create PR' }).count()).toBe(0)
  await expect(page.getByRole('checkbox')).toHaveCount(3)
})

test('an unfinished commit message is restored after a restart, even if an agent has switched to another branch', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/changes?projectId=project-lighthouse')
  await phone.tap('Stage lamp.ts')
  await phone.tap('Commit 1 file')
  const sheet = page.getByTestId('commit-sheet')
  await sheet.getByRole('textbox').fill('The lamp burns')
  // Wait until the text has been saved.
  await page.waitForTimeout(DRAFT_SAVE_MS)
  const [cwd, branch] = ['/home/demo/lighthouse', 'storm']
  // Switches the branch on the computer without the app, as an agent would. The new branch starts
  // at the same commit, so git keeps `lamp.ts` staged and the commit button is still there after
  // the reload.
  await desktop.request('git.createBranch', { cwd, branch })
  await desktop.request('git.checkout', { cwd, branch })
  await page.reload()
  await phone.tap('Commit 1 file')
  await expect(sheet.getByText('storm', { exact: true })).toBeVisible()
  await expect(sheet.getByRole('textbox')).toHaveValue('The lamp burns')

  // While the sheet is open, the message moves to the branch that is checked out. Once the sheet is closed, each branch
  // has its own message.
  await sheet.getByRole('button', { name: 'Close' }).click()
  // The sheet must be gone before the next checkout, or the message would move along to `main` and
  // the field wouldn't be empty.
  await expect(sheet).toHaveCount(0)
  await desktop.request('git.checkout', { cwd, branch: 'main' })
  await page.reload()
  await phone.tap('Commit 1 file')
  await expect(sheet.getByText('main', { exact: true })).toBeVisible()
  await expect(sheet.getByRole('textbox')).toHaveValue('')
})

test("if the app closes during a commit, the commit message isn't restored on the next branch", async ({
  page,
}) => {
  const folder = mkdtempSync(path.join(tmpdir(), 'tarn-commit-'))
  const desktop = await startDemoDesktop({ web: webBuild, folder })
  const phone = new Phone(page, desktop)
  await phone.wasPaired()
  await phone.open('/changes?projectId=project-lighthouse')
  await phone.tap('Stage lamp.ts')
  await phone.tap('Commit 1 file')
  const message = page.getByTestId('commit-sheet').getByRole('textbox')
  await message.fill('The lamp burns')
  const hooks = path.join(folder, 'home/lighthouse/.git/hooks')
  mkdirSync(hooks, { recursive: true })
  // The hook makes the commit take at least a second, which leaves time to close the page while it
  // is running. Git ignores a hook that isn't executable, hence the mode.
  writeFileSync(path.join(hooks, 'pre-commit'), '#!/bin/sh\nsleep 1\n', { mode: 0o755 })
  await phone.tap('Commit')
  // If the page were left before the request had arrived, there might be no commit at all.
  await desktop.untilReceived('git.runStackedAction')
  await page.goto('about:blank')
  const [cwd, branch] = ['/home/demo/lighthouse', 'storm']
  // One commit ahead means that the computer has finished the commit without the app. The new
  // branch must not be created earlier, or it would start without that commit.
  await expect.poll(() => desktop.request('git.status', { cwd })).toMatchObject({ aheadCount: 1 })
  await desktop.request('git.createBranch', { cwd, branch })
  await desktop.request('git.checkout', { cwd, branch })

  await phone.open('/changes?projectId=project-lighthouse')
  await phone.tap('Stage dimmer.ts')
  await phone.tap('Commit 1 file')
  // The app never saw the commit succeed, so it has to work out by itself that the saved message
  // has been used.
  await expect(message).toHaveValue('')
  await desktop.close()
  rmSync(folder, { recursive: true })
})

everywhere(
  'files can be staged in quick succession, and a commit fails if other files were staged meanwhile',
  async ({ phone, desktop }) => {
    await phone.wasPaired()
    await phone.open('/changes?projectId=project-lighthouse')
    // The taps follow each other after a short pause. A row whose label still says "Stage" when
    // `seesNoMore` gives up is tapped once more, and the button for three files then proves that
    // every tap has counted.
    for (const name of ['dimmer.ts', 'lamp.ts', 'night-log.md']) {
      await phone.tap(`Stage ${name}`)
      await new Promise(done => setTimeout(done, 400))
      // On a busy machine, a tap may be ignored because the rows are moving. Tap again, as a user would.
      await phone.seesNoMore(`Stage ${name}`).catch(() => phone.tap(`Stage ${name}`))
    }
    await phone.tap('Commit 3 files')
    await phone.sees(/^3 staged files/)
    // Stages a fourth file behind the app's back, while the sheet still lists three. The commit
    // must fail, because it would include a file that the user hasn't seen in the sheet.
    await desktop.request('git.stageFiles', { cwd: '/home/demo/lighthouse', paths: ['docs/灯塔.txt'] })
    await phone.tap('Commit')
    await phone.sees('The staged files have changed. Review them and try again.')
    await phone.tap('OK')
    // After the notice the sheet lists all four files, so the second attempt commits exactly what
    // the user has seen.
    await phone.sees(/^4 staged files/)
    await phone.tap('Commit')
    await phone.sees(/^Committed “Change night-log.md, /)
  },
)

test('a search result scrolls to its line and stays visible after a rotation, even if the lines above are long', async ({
  page,
}) => {
  const folder = mkdtempSync(path.join(tmpdir(), 'tarn-lines-'))
  const desktop = await startDemoDesktop({ web: webBuild, folder })
  const lines = Array.from({ length: 400 }, (_, i) => `${i + 1} ${'the lamp turns, 灯塔亮着 '.repeat(i % 9)}`)
  lines[299] = 'the keeper sleeps'
  writeFileSync(path.join(folder, 'home/lighthouse/night.log'), lines.join('\n'))
  const phone = new Phone(page, desktop)
  await phone.wasPaired()
  await phone.open('/files?projectId=project-lighthouse')
  await page.getByRole('textbox', { name: 'Search files' }).fill('keeper sleeps')
  await page.getByRole('button', { name: 'night.log, line 300' }).click()
  // The search result contains the same words, so `last` picks the line in the opened file.
  const matchingLine = page.getByText('the keeper sleeps').last()
  await expect(matchingLine).toBeInViewport()
  await page.getByRole('button', { name: 'Wrap lines' }).click()
  await expect(matchingLine).toBeInViewport()
  // The setting is kept: the next search result opens with wrapped lines.
  await page.getByRole('button', { name: 'Close', exact: true }).last().click()
  await page.getByRole('button', { name: 'night.log, line 300' }).click()
  await expect(page.getByRole('button', { name: "Don't wrap lines" })).toBeVisible()
  await expect(matchingLine).toBeInViewport()
  // The wheel acts on whatever is under the pointer, so the pointer has to be over the text. The
  // small scroll then moves the line away from the place that the app chose, as a reader would
  // before turning the phone.
  await matchingLine.hover()
  await page.mouse.wheel(0, 50)
  for (const [width, height] of [
    [844, 390],
    [390, 844],
  ] as const) {
    await page.setViewportSize({ width, height })
    // Wait until the lines have been wrapped again.
    await page.waitForTimeout(500)
    await expect(matchingLine).toBeInViewport()
  }
  await page.getByRole('button', { name: "Don't wrap lines" }).click()
  await expect(matchingLine).toBeInViewport()

  // Scrolling sideways doesn't move the line numbers, nor does wrapping the lines and unwrapping them again.
  await matchingLine.hover()
  // Moves the short line out of view to the left. Its number has to stay, as the next two checks
  // show.
  await page.mouse.wheel(500, 0)
  await expect(matchingLine).not.toBeInViewport()
  await expect(page.getByText('300', { exact: true })).toBeInViewport()
  await page.getByRole('button', { name: 'Wrap lines' }).click()
  await page.getByRole('button', { name: "Don't wrap lines" }).click()
  await expect(matchingLine).toBeInViewport()
  await expect(page.getByText('300', { exact: true })).toBeInViewport()

  // A link with a line number also scrolls to its line. Its path is relative to the file that contains the link.
  writeFileSync(path.join(folder, 'home/lighthouse/docs/keeper.md'), 'He [sleeps](../night.log#L300).')
  await phone.open('/file?projectId=project-lighthouse&path=docs/keeper.md')
  await page.getByRole('link', { name: 'sleeps' }).click()
  await expect(matchingLine).toBeInViewport()
  const library = path.join(folder, 'home/tarn/groups/ada/library')
  // The path starts in `home/tarn/groups/ada/library`, so four steps up lead to `home`, and from
  // there to `lighthouse/night.log`.
  writeFileSync(path.join(library, 'keeper.md'), 'He [sleeps](../../../../lighthouse/night.log#L300).')
  await phone.open('/document?documentId=lib:tarnbot-ada:keeper.md')
  await page.getByRole('link', { name: 'sleeps' }).click()
  await expect(matchingLine).toBeInViewport()
  await desktop.close()
  rmSync(folder, { recursive: true })
})

test('a video that is opened again keeps playing when it has been downloaded once more', async ({ page }) => {
  const folder = mkdtempSync(path.join(tmpdir(), 'tarn-video-'))
  const desktop = await startDemoDesktop({ web: webBuild, folder })
  // This path is relative to the working directory, so the tests have to be started from the root
  // of the repository.
  const film = 'packages/demo-desktop/src/samples/media/nightfall.mp4'
  copyFileSync(film, path.join(folder, 'home/lighthouse/night.mp4'))
  const phone = new Phone(page, desktop)
  await phone.wasPaired()
  await phone.open('/files?projectId=project-lighthouse')
  const video = page.locator('video')
  const open = () => page.getByRole('button', { name: 'night.mp4' }).click()
  await open()
  await expect(video).toBeVisible()
  await page.getByRole('button', { name: 'Close' }).click()
  await expect(video).toHaveCount(0)
  await page.waitForTimeout(850)
  // Slows down the second download, so that the video is already open when it completes. The route
  // is added only now, so the first download isn't delayed.
  await page.route(/local-image/, async route => {
    await page.waitForTimeout(1000)
    await route.continue()
  })
  // Starts listening before the tap, because a response that came earlier would be missed.
  // `finished` also waits for the body and not just for the headers.
  const downloaded = page.waitForResponse(/local-image/).then(response => response.finished())
  await open()
  const source = await video.getAttribute('src')
  await downloaded
  await page.waitForTimeout(500)
  // A new `src` would make the browser load the video again from the start, so the address must be
  // the same after the download as before.
  expect(await video.getAttribute('src')).toBe(source)
  await desktop.close()
  rmSync(folder, { recursive: true, force: true })
})

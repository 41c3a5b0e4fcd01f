// Opens every page of the app once in both phone apps, and lists the errors and warnings of each page.
import { appPaths } from './appPaths'
import { expect, onPhones } from './everywhere'

const PATHS_PER_TEST = 15

for (let first = 0; first < appPaths.length; first += PATHS_PER_TEST) {
  const paths = appPaths.slice(first, first + PATHS_PER_TEST)
  onPhones(`the pages from ${paths[0]} to ${paths.at(-1)} open without errors`, async ({ phone }) => {
    await phone.wasPaired()
    const problems: string[] = []
    for (const address of paths) {
      const before = phone.problems.length
      await phone.open(address)
      await phone.app.waitUntilIdle()
      // The app marks invisible characters in texts by others as "⟨U+…⟩". Its own texts must not contain any.
      await phone.seesNoMore(/⟨U\+/)
      problems.push(...phone.problems.slice(before).map(problem => `${address}: ${problem}`))
    }
    expect(problems).toEqual([])
  })
}

// Every address of the app is opened once in both phone apps: what a phone would complain about there has its name.
import { appPaths } from './appPaths'
import { expect, onPhones } from './everywhere'

const PATHS_PER_TEST = 15

for (let first = 0; first < appPaths.length; first += PATHS_PER_TEST) {
  const paths = appPaths.slice(first, first + PATHS_PER_TEST)
  onPhones(`every address from ${paths[0]} to ${paths.at(-1)} opens`, async ({ phone }) => {
    await phone.wasPaired()
    const problems: string[] = []
    for (const address of paths) {
      const before = phone.problems.length
      await phone.open(address)
      await phone.app.waitUntilIdle()
      // What the app itself writes is no odd sign of somebody else.
      await phone.seesNoMore(/⟨U\+/)
      problems.push(...phone.problems.slice(before).map(problem => `${address}: ${problem}`))
    }
    expect(problems).toEqual([])
  })
}

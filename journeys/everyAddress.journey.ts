// Every address of the app is opened once in both phone apps: what a phone would complain about there has its name.
import { addresses } from './addresses'
import { expect, onPhones } from './everywhere'

const AT_ONCE = 15

for (let first = 0; first < addresses.length; first += AT_ONCE) {
  const some = addresses.slice(first, first + AT_ONCE)
  onPhones(`every address from ${some[0]} to ${some.at(-1)} opens`, async ({ phone }) => {
    await phone.wasPaired()
    const complaints: string[] = []
    for (const address of some) {
      const before = phone.complaints.length
      await phone.open(address)
      await phone.app.rest()
      // What the app itself writes is no odd sign of somebody else.
      await phone.seesNoMore(/⟨U\+/)
      complaints.push(...phone.complaints.slice(before).map(complaint => `${address}: ${complaint}`))
    }
    expect(complaints).toEqual([])
  })
}

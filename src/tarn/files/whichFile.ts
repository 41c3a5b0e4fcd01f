// Which file an agent means by a name. Whoever shows, opens or links to one asks here.

/** As a reply has it: `named` is what was written where `path` only guesses its folder. */
export interface FileName {
  path: string
  named?: string
}

/** A place for each path, null where the computer has no such file. */
type LookFor<Place> = (paths: readonly string[]) => Promise<readonly (Place | null)[]>

/** A guess counts only once the computer has said that nothing lies where the name itself leads. */
export async function whichFiles<Place>(
  names: readonly FileName[],
  lookFor: LookFor<Place>,
): Promise<(Place | null)[]> {
  const written = await lookFor(names.map(({ path, named = path }) => named))
  const guesses = names.flatMap(({ path, named = path }, i) => (written[i] || path === named ? [] : path))
  const guessed = guesses.length > 0 ? await lookFor(guesses) : []
  return names.map(({ path }, i) => written[i] ?? guessed[guesses.indexOf(path)] ?? null)
}

// Which file an agent means by a name. Whoever shows, opens or links to one asks here.

/** As a reply has it: `named` is what was written where `path` only guesses its folder. */
export interface FileMention {
  path: string
  named?: string
}

/** A guess counts only once the computer has said that nothing lies where the name itself leads. Null: there is none. */
export async function locateFile<Location>(
  { path, named = path }: FileMention,
  lookFor: (path: string) => Promise<Location | null>,
): Promise<Location | null> {
  return (await lookFor(named)) ?? (path === named ? null : lookFor(path))
}

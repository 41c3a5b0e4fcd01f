// Decides which file an agent means by a name. Used wherever a mentioned file is shown, opened or linked.

/**
 * A file that a reply mentions. `named` is the name as the agent wrote it. It is only set if the folder in `path` is a
 * guess.
 */
export interface FileMention {
  path: string
  named?: string
}

/**
 * Looks for the file at the path that the agent wrote. Only if nothing exists there, looks at the guessed path. Returns
 * null if neither exists.
 */
export async function locateFile<Location>(
  { path, named = path }: FileMention,
  findAt: (path: string) => Promise<Location | null>,
): Promise<Location | null> {
  return (await findAt(named)) ?? (path === named ? null : findAt(path))
}

// Finds a project by its id or by its folder, because links and agents may use either.
export function projectForRoute<Project extends { id: string; path: string }>(
  projects: readonly Project[],
  idOrFolder: string,
): Project | undefined {
  return projects.find(({ id }) => id === idOrFolder) ?? projects.find(({ path }) => path === idOrFolder)
}

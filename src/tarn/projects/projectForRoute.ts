// Addresses and agents name a project by its id or by its folder.
export function projectForRoute<Project extends { id: string; path: string }>(
  projects: readonly Project[],
  key: string,
): Project | undefined {
  return projects.find(({ id }) => id === key) ?? projects.find(({ path }) => path === key)
}

// A thread remembers the worktree it once worked in. What is told of the current one is carried over.
interface WorktreeFields {
  worktreePath?: string | null
  branch?: string | null
  associatedWorktreePath?: string | null
  associatedWorktreeBranch?: string | null
  associatedWorktreeRef?: string | null
}

interface AssociatedWorktree {
  associatedWorktreePath: string | null
  associatedWorktreeBranch: string | null
  associatedWorktreeRef: string | null
}

/** All three fields. A field that is given counts, whatever its value. */
export function deriveAssociatedWorktreeMetadata(fields: WorktreeFields): AssociatedWorktree {
  const branch = fields.worktreePath ? (fields.branch ?? null) : null
  return {
    associatedWorktreePath: fields.worktreePath ?? null,
    associatedWorktreeBranch: branch,
    associatedWorktreeRef: branch,
    ...explicitFields(fields),
  }
}

/** Only the fields that something is known of. */
export function deriveAssociatedWorktreeMetadataPatch(fields: WorktreeFields): Partial<AssociatedWorktree> {
  const { worktreePath, branch = null } = fields
  const current =
    worktreePath == null
      ? {}
      : {
          associatedWorktreePath: worktreePath,
          associatedWorktreeBranch: branch,
          associatedWorktreeRef: branch,
        }
  return { ...current, ...explicitFields(fields) }
}

function explicitFields(fields: WorktreeFields): Partial<AssociatedWorktree> {
  const { associatedWorktreePath: path, associatedWorktreeBranch: branch } = fields
  // A branch names a ref too, unless a ref is given.
  const ref = fields.associatedWorktreeRef === undefined ? branch : fields.associatedWorktreeRef
  return {
    ...(path !== undefined && { associatedWorktreePath: path }),
    ...(branch !== undefined && { associatedWorktreeBranch: branch }),
    ...(ref !== undefined && { associatedWorktreeRef: ref }),
  }
}

// Fills in the fields that describe the git worktree in which a thread last worked. Their values come from the thread's
// current worktree.
interface ThreadWorktreeFields {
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

/** Returns all three fields. A field that is already set in `fields` keeps its value, even if the value is null. */
export function deriveAssociatedWorktreeMetadata(threadFields: ThreadWorktreeFields): AssociatedWorktree {
  const branch = threadFields.worktreePath ? (threadFields.branch ?? null) : null
  return {
    associatedWorktreePath: threadFields.worktreePath ?? null,
    associatedWorktreeBranch: branch,
    associatedWorktreeRef: branch,
    ...explicitFields(threadFields),
  }
}

/** Like `deriveAssociatedWorktreeMetadata`, but leaves out fields whose value isn't known. */
export function deriveAssociatedWorktreeMetadataPatch(
  fields: ThreadWorktreeFields,
): Partial<AssociatedWorktree> {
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

function explicitFields(fields: ThreadWorktreeFields): Partial<AssociatedWorktree> {
  const { associatedWorktreePath: path, associatedWorktreeBranch: branch } = fields
  // The branch is also the ref, unless a ref is given.
  const ref = fields.associatedWorktreeRef === undefined ? branch : fields.associatedWorktreeRef
  return {
    ...(path !== undefined && { associatedWorktreePath: path }),
    ...(branch !== undefined && { associatedWorktreeBranch: branch }),
    ...(ref !== undefined && { associatedWorktreeRef: ref }),
  }
}

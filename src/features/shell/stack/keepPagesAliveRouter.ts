// The native stacks of phones can't keep a removed screen, so the page of a tab is mounted again on each visit.
export const keepPagesAliveRouter = undefined

// The phones' own stacks can't take a screen out and keep it: there a place's page is built for each visit.
export const keepAliveRouter = undefined

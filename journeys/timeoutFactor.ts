/** How many times as long as usual everything may take; the test command looks at the machine once and says it. */
export const timeoutFactor = Number(process.env.PATIENCE ?? 1)

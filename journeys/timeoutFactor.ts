/**
 * Multiplier for all timeouts. The test command measures the speed of the machine, and passes a higher number if the
 * machine is slow or busy.
 */
export const timeoutFactor = Number(process.env.PATIENCE ?? 1)

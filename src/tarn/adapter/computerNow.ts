import type { PhoneSystemServices } from './computerClient'

export type PhoneAndComputerClock = Pick<PhoneSystemServices, 'clock' | 'computerTime'>

/**
 * The current time on the computer. Compare times that the computer reports with this one, not with `clock.now()`,
 * because the phone's clock may be minutes off.
 */
export const computerNow = ({ clock, computerTime = time => time }: PhoneAndComputerClock): number =>
  computerTime(clock.now())

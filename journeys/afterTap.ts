// The pause that a person makes between a tap and what comes next.
import { setTimeout as rest } from 'node:timers/promises'

/** The app takes a finger that comes earlier for the second one of a double tap, and keeps it off what is new there. */
export const afterTap = () => rest(350)

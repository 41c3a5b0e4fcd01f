// For menu entries that open something else: waits until the menu has closed.
import { motion } from '@/ui/theme/designTokens'

export function runAfterMenuCloses(run: () => void): void {
  setTimeout(run, motion.sheet)
}

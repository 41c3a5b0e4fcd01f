// What a menu's entry opens comes once the menu has gone.
import { motion } from '@/ui/theme/designTokens'

export function runAfterMenuCloses(run: () => void): void {
  setTimeout(run, motion.sheet)
}

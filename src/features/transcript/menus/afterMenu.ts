// What a menu's entry opens comes once the menu has gone.
import { motion } from '@/ui/theme/tokens'

export function afterMenu(run: () => void): void {
  setTimeout(run, motion.sheet)
}

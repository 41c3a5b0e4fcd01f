// Loads the code of the player only when the user starts the first video, because most videos are never started.
import { lazyComponent } from '@/ui/lazyComponent'

export const MediaPlayer = lazyComponent(async () => (await import('./MediaPlayer')).MediaPlayer)

// Few videos are started: until the first one is, nothing of their player is loaded.
import { lazyComponent } from '@/ui/lazyComponent'

export const MediaPlayer = lazyComponent(async () => (await import('./MediaPlayer')).MediaPlayer)

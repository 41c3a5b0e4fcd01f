// Few videos are started: until the first one is, nothing of their player is loaded.
import { onFirstUse } from '@/ui/onFirstUse'

export const MediaPlayer = onFirstUse(async () => (await import('./MediaPlayer')).MediaPlayer)

// Stops the agent in a chat. The methods that stop rooms, task runs or all work are in the modules of their areas.
import type { ComputerClient } from '../adapter/computerClient'
import type { FeatureModule } from '../adapter/computerFeatureModule'
import { stopChat } from '../stopping/stopChat'

export const chatStopModule = {
  methods: {
    /** Resolves once the computer has confirmed the stop, however long that takes. */
    'session.cancel': (
      computer: ComputerClient,
      { conversationId, pressedAt }: { conversationId: string; pressedAt?: number },
    ) => stopChat(computer, conversationId, pressedAt),
  },
} satisfies FeatureModule

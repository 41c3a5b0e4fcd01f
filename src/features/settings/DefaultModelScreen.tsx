// Which agent and model new chats start with.

import { ModelSheet } from '@/features/models/sheet/ModelSheet'
import { NO_PROJECT_ID } from '@/features/sessions/chatPlace'

export const DefaultModelScreen = () => <ModelSheet projectId={NO_PROJECT_ID} />

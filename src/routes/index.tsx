import { Home } from '@/features/chat/Home'

export default function Index() {
  return <Home loadChats={loadChats} />
}

/** In the browser the code of chats is a file of its own. */
// biome-ignore lint/style/noRestrictedImports: fetched ahead, not shown
const loadChats = () => import('./project/[projectId]/session/[sessionId]')

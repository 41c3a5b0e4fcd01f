export { ChatRoute as default } from '@/features/chat/ChatRoute'

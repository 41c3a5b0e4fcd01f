export { HubChatRoute as default } from '@/features/hubs/chat/HubChatRoute'

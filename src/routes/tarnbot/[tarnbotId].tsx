export { TarnbotRoute as default } from '@/features/tarnbots/chat/TarnbotChatScreen'

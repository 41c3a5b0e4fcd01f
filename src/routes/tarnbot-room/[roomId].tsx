export { TarnbotRoomRoute as default } from '@/features/tarnbots/room/TarnbotRoomScreen'

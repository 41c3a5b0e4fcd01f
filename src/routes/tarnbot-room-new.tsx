export { NewRoomScreen as default } from '@/features/tarnbots/room/NewRoomScreen'

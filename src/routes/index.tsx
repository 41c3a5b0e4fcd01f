export { Home as default } from '@/features/chat/Home'

export { PlainChat as default } from '@/features/chat/PlainChat'

export { PlainHome as default } from '@/features/workspace/PlainHome'

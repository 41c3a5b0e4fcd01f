export { PlainStack as default } from '@/features/shell/PlainStack'

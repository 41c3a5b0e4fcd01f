export { PlainStack as default } from '@/features/shell/PlainStack'
export { unstable_settings } from '@/features/shell/stack/homeFirst'

export { UnbuiltScreen as default } from '@/features/shell/UnbuiltScreen'

export { ProvidersScreen as default } from '@/features/settings/defaultModel/ProvidersScreen'

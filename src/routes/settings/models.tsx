export { ModelsScreen as default } from '@/features/settings/defaultModel/ModelsScreen'

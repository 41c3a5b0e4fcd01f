export { AddConnectorScreen as default } from '@/features/apps/add/AddConnectorScreen'

// Reloads a list when the user pulls it down.
export { RefreshControl } from 'react-native'

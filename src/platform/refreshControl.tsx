// What reads a list anew when it is pulled down beyond its top.
export { RefreshControl } from 'react-native'

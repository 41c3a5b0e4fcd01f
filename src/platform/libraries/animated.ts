// Replaces React Native Web's `Animated` module in browsers (see `metro.config.cjs`). The original would also run the
// code for lists and images before the first frame, which only needs an animated `View`.
import Motion from 'react-native-web/dist/vendor/react-native/Animated/AnimatedImplementation'
import FlatList from 'react-native-web/dist/vendor/react-native/Animated/components/AnimatedFlatList'
import Image from 'react-native-web/dist/vendor/react-native/Animated/components/AnimatedImage'
import ScrollView from 'react-native-web/dist/vendor/react-native/Animated/components/AnimatedScrollView'
import SectionList from 'react-native-web/dist/vendor/react-native/Animated/components/AnimatedSectionList'
import Text from 'react-native-web/dist/vendor/react-native/Animated/components/AnimatedText'
import View from 'react-native-web/dist/vendor/react-native/Animated/components/AnimatedView'

export default {
  ...Motion,
  View,
  get Text() {
    return Text
  },
  get ScrollView() {
    return ScrollView
  },
  get Image() {
    return Image
  },
  get FlatList() {
    return FlatList
  },
  get SectionList() {
    return SectionList
  },
}

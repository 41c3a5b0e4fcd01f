// Built like the real app, so that the bench compares what they draw.
const { getDefaultConfig } = require('expo/metro-config')
const { transformer } = require('../../metro.config.cjs')

const config = getDefaultConfig(__dirname)
config.transformer.getTransformOptions = transformer.getTransformOptions

module.exports = config

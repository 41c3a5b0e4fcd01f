// Uses the same transform options as the real app, so that a comparison of both only shows what their code does.
const { getDefaultConfig } = require('expo/metro-config')
const { transformer } = require('../../metro.config.cjs')

const config = getDefaultConfig(__dirname)
config.transformer.getTransformOptions = transformer.getTransformOptions

module.exports = config

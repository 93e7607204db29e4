import type { Component } from 'vue'

/** The screens that the application asks of every machine model, by name. They register themselves here. */
export const commonScreens: Record<string, Component> = {}

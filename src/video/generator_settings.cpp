#include "video/generator_settings.h"

GeneratorSettings::GeneratorSettings(GeneratorColumns& columns, Language language,
                                     const QString& sample_folder)
    : columns_(columns), language_(language), sample_folder_(sample_folder) {}
void GeneratorSettings::load_settings() {}
void GeneratorSettings::save_settings() {}
void GeneratorSettings::delete_settings() {}
void GeneratorSettings::save_config() {}
void GeneratorSettings::load_config(const QString&) {}

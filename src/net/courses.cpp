#include "net/courses.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"

namespace {

constexpr float LONGEST_WAY = 15;   // ticks; whoever is not heard of for longer stands still
constexpr float LONGEST_STEP = 30;  // what moves farther in a tick was put there
constexpr float LONGEST_LEAD = 5;   // farther on they have mostly turned
constexpr float ERROR_KEPT = 0.7f;  // share that is left after a tick

}  // namespace

void news_hear(PredictState& predict, uint32_t number) {
    constexpr float SHARE = 0.1f;  // of what a single one says otherwise
    NewsClock& news = predict.news;
    const auto unconfirmed = float(predict.inputs.size());
    const auto ticks = float(int64_t(number) - int64_t(news.number));
    const float age = news.age - ticks;
    const bool goes_on =
        news.number != 0 && ticks >= 1 && ticks <= LONGEST_WAY && std::abs(age) < LONGEST_WAY;
    news = goes_on ? NewsClock{number, ticks, (1 - SHARE) * age,
                               mix(news.lead, unconfirmed - 1 - age, SHARE)}
                   : NewsClock{number, 0, 0, unconfirmed};
}

void course_hear(Course& course, Vec3 told, const NewsClock& news, float ahead, Vec3& pos) {
    constexpr float SHARE = 0.5f;
    const Vec3 way = told - course.told;
    const bool goes_on = news.ticks > 0 && length(way) < LONGEST_STEP * news.ticks;
    course.step = goes_on ? mix(course.step, way * (1 / news.ticks), SHARE) : Vec3{};
    course.told = told;
    const Vec3 place = told + course.step * ahead;
    course.error = goes_on ? pos - place : Vec3{};
    pos = place + course.error;
}

Vec3 course_step(Course& course, float ahead) {
    course.error *= ERROR_KEPT;
    if (length(course.error) < 0.01f) course.error = {};
    return course.told + course.step * ahead + course.error;
}

float marines_ahead(const NewsClock& news) {
    return std::min(news.age, LONGEST_WAY);
}

float machines_ahead(const NewsClock& news) {
    return std::min(news.age + std::min(news.lead, LONGEST_LEAD), LONGEST_WAY);
}
